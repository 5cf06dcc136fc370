import type { PayrollResult } from '../../../contract/payroll-settlement';
import { isAndroidApp } from '../../core/host/mode';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { money } from '../../ui/numbers/amounts';
import { drawSlip } from './picture';
import { slipOf } from './slip';

/** How handing out has ended, where there is something to say. */
interface Outcome {
  readonly text: string;
  readonly isError?: boolean;
}

/** The phone app prints nothing: there the slip goes into the gallery, to be sent or printed from. */
export async function printSlip(result: PayrollResult): Promise<Outcome | null> {
  if (!isAndroidApp()) {
    window.print();
    return null;
  }
  try {
    const picture = await drawSlip(slipOf(result));
    const isSaved = await services.savePictureToGallery(picture, `payroll-${result.startDate}-${Date.now()}.jpeg`);
    return { text: isSaved ? '工资条图片已保存到相册，可以发给员工或从相册打印。' : '没有保存工资条图片。' };
  } catch (error) {
    return { text: errorMessage(error), isError: true };
  }
}

export async function copySummary({ employeeName, startDate, endDate, net }: PayrollResult): Promise<Outcome> {
  try {
    await navigator.clipboard.writeText(`${employeeName} ${startDate}～${endDate} 实发工资 ${money(net)}`);
    return { text: '工资条摘要已复制。' };
  } catch {
    return { text: '没有复制成功：浏览器不允许使用剪贴板。', isError: true };
  }
}
