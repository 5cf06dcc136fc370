import type { LabelLayout, LabelTemplate } from '../../../contract/label-layout';
import type { LabelPaper, PrinterProfile } from '../../../contract/label-print';

type OnPrinter = Pick<PrinterProfile, 'paper' | 'design_layout'>;

export const isSheet = (layout: LabelLayout | null | undefined): boolean =>
  layout ? layout.grid.rows * layout.grid.columns > 1 : false;

/** Labels on a roll have gaps between them, sheets haven't. */
const asOnRoll = ({ paper, design_layout }: OnPrinter): LabelPaper =>
  isSheet(design_layout) ? { ...paper, detection: 'gap', gap_mm: 2 } : paper;

/** The paper that a template is made for, as it lies in the printer; the rest stays as it is. */
export function paperOfTemplate(template: LabelTemplate, onPrinter: OnPrinter): LabelPaper {
  const { width: width_mm, height: height_mm, margin: margin_mm, design_layout: layout } = template;
  const before = asOnRoll(onPrinter);
  if (!layout) return { ...before, width_mm, height_mm, margin_mm, orientation: 'portrait' };
  const { orientation } = layout.paper;
  const sides = [layout.paper.width_mm, layout.paper.height_mm] as const;
  const [across, down] = orientation === 'landscape' ? [sides[1], sides[0]] : sides;
  const paper = { ...before, width_mm: across, height_mm: down, margin_mm: layout.paper.margin_mm, orientation };
  if (!isSheet(layout)) return paper;
  const { gap_mm: _, ...sheet } = paper;
  return { ...sheet, detection: 'continuous' };
}

export const fontsOfTemplate = ({ nameFont, priceFont, specFont }: LabelTemplate): PrinterProfile['fonts'] => ({
  name: nameFont,
  price: priceFont,
  specification: specFont,
});
