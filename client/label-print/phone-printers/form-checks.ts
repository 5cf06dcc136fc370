/*
 * Decides whether a filled form can be printed, and which field to point at if not. Small checks
 * take the whole form and give back a problem or something falsy; problemOnPhone runs them in a
 * fixed order and returns the first problem. Limits that depend on the printer, the protocol or
 * the template are kept here, while plain number ranges come from the shared form checks. Nothing
 * is stored or drawn.
 */
import type { LabelLayout } from '../../../contract/label-layout';
import {
  type FieldProblem,
  fontRanges,
  gapRange,
  marginRange,
  type PrinterTexts,
  paperIn,
  problemInRanges,
  problemOfMargin,
  sizeRanges,
} from '../printers-form/form-checks';
import { sizeText } from '../printers-form/sizes';
import type { PrinterModel } from './model';

/**
 * The texts are what stands in the fields, not yet numbers; paperIn turns them into sizes where a
 * check has to calculate.
 */
export interface PhoneForm {
  texts: PrinterTexts;
  protocol: string;
  /** The phone's own printer, or one of the shop's computers. */
  printer: PrinterModel | 'computer';
  layout: LabelLayout | null;
}

/**
 * False counts as no problem, like null, so a check can be written as a condition followed by &&
 * and the problem.
 */
type Check = (form: PhoneForm) => FieldProblem | false | null;

/**
 * The longer limit holds only for a computer that prints a template: a height of 297 passes there
 * and is refused elsewhere.
 */
const [longestLabelMm, longestOnComputerMm] = [210, 297];
/**
 * The ink is 48 mm wide in the middle of 58 mm paper, which leaves (58 − 48) / 2 = 5 mm blank on
 * both sides.
 */
const [builtinPaperMm, builtinInkMm] = [58, 48];

const size: Check = ({ texts, printer, layout }) =>
  problemInRanges(texts, sizeRanges(printer === 'computer' && layout ? longestOnComputerMm : longestLabelMm));

const builtinPrinter: Check = ({ texts, printer }) => {
  if (printer !== 'builtin') return null;
  const { width_mm, dpi, detection, orientation } = paperIn(texts);
  // Widths up to 48 fit the ink and 58 is the paper itself; those between are refused. So 40 and
  // 58 pass, and 50 doesn't.
  if (width_mm > builtinInkMm && width_mm !== builtinPaperMm)
    return { field: 'lpWidth', message: '请选择58毫米纸宽并让两侧各5毫米留白，或使用不超过48毫米的模板。' };
  if (dpi !== 203) return { field: 'lpDpi', message: '本机打印机的清晰度是 203，请选择 203。' };
  if (detection !== 'continuous')
    return { field: 'lpPaperTypes', message: '本机打印机用的是整卷连续纸，请选择“整卷连续纸”。' };
  return orientation !== 'portrait' && { field: 'lpOrientation', message: '本机打印机不能转方向，请选择“不旋转”。' };
};

const paperStyle: Check = ({ texts }) =>
  !texts.lpDetection && {
    field: 'lpPaperTypes',
    message: '请选择纸张样式：一张一张、整卷连续纸，或背面带黑标。',
  };

/**
 * A computer's printer may have another protocol, such as WINDOWS_GDI, so only the phone's own
 * printers are held to these two.
 */
const protocol: Check = ({ printer, protocol: chosen }) =>
  printer !== 'computer' &&
  !['TSPL', 'CPCL'].includes(chosen) && { field: 'lpProtocol', message: '请选择打印方式：TSPL 或 CPCL。' };

/**
 * The three resolutions are asked of computers, too; the limit to 203 concerns only CPCL sent by
 * the phone. TSPL at 300 passes, CPCL at 300 doesn't.
 */
const resolution: Check = ({ texts, printer, protocol: chosen }) => {
  if (!['203', '300', '600'].includes(texts.lpDpi))
    return { field: 'lpDpi', message: '请按打印机说明书选择清晰度；已识别型号会自动填写。' };
  return (
    printer !== 'computer' &&
    chosen === 'CPCL' &&
    texts.lpDpi !== '203' && {
      field: 'lpDpi',
      message: '此打印方式需要选择 203；请调整高级设置中的清晰度。',
    }
  );
};

/**
 * The margin's own range comes first; only a margin within it is measured against the label.
 */
const margin: Check = ({ texts }) => problemInRanges(texts, [marginRange]) ?? problemOfMargin(texts);

/** The phone sends a template as it is: it has to be as large as the label. */
const template: Check = ({ texts, printer, layout }) => {
  if (!layout || printer === 'computer') return null;
  const { width_mm, height_mm, margin_mm, orientation } = paperIn(texts);
  // Turned paper swaps its sides before they are compared: 35 wide and 58 high in landscape is 58
  // across and 35 down, which fits a 58 × 35 template.
  const [across, down] = orientation === 'landscape' ? [height_mm, width_mm] : [width_mm, height_mm];
  const { label } = layout;
  if (across !== label.width_mm || down !== label.height_mm)
    return { field: 'lpWidth', message: `模板里的标签是 ${sizeText(label)}，请选择同样大小的标签纸，或更换模板。` };
  return (
    margin_mm !== 0 && {
      field: 'lpMargin',
      message: '手机打印时模板不能有纸边留白，请在“价签模板”里把它改成 0。',
    }
  );
};

const orientation: Check = ({ texts }) =>
  !texts.lpOrientation && { field: 'lpOrientation', message: '请选择出纸方向。' };

const gapAndFonts: Check = ({ texts }) => problemInRanges(texts, [...gapRange(texts), ...fontRanges]);

/**
 * The order decides which message is seen. Sizes come first, as later checks calculate with them,
 * and the built-in printer comes before the paper style, so that an empty style there gets the
 * built-in printer's own message.
 */
const checks: readonly Check[] = [
  ...[size, builtinPrinter, paperStyle, protocol, resolution],
  ...[margin, template, orientation, gapAndFonts],
];

/** The first thing that would keep the phone from printing. */
export function problemOnPhone(form: PhoneForm): FieldProblem | null {
  for (const check of checks) {
    const problem = check(form);
    if (problem) return problem;
  }
  return null;
}
