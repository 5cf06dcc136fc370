import type { AndroidBridge } from '../../core/host/bridges';
import type { CalculatorExportPage } from '../services';

const addressLifeMs = 60_000;

/** As a download, where the browser asks or knows where to put it. */
export function download({ blob }: CalculatorExportPage, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = fileName;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(link.href), addressLifeMs);
}

/** As Base64, the one form that the app takes; an older one takes none. */
export async function pictureForPhone(phone: AndroidBridge, { blob }: CalculatorExportPage): Promise<string> {
  if (!phone.saveCalculatorJpegToGallery) throw new Error('当前 App 版本不能保存图片，请先更新 App');
  const reader = new FileReader();
  await new Promise((done, failed) => {
    reader.onload = done;
    reader.onerror = () => failed(new Error('图片读取失败，请重新导出'));
    reader.readAsDataURL(blob);
  });
  return String(reader.result).replace(/^[^,]*,/, '');
}
