import type { LabelLayout, LabelObject, LabelTemplate } from '../../../contract/label-layout';
import type { PrinterProfile } from '../../../contract/label-print';
import { randomHex } from '../../core/bytes';
import { joinFrames } from './frames';
import type { LabelDrawing } from './pictures';
import { type LabelSize, sizeName } from './sizes';

type PlainLabels = Pick<LabelDrawing, 'plainFonts' | 'plainLayout'>;

/** That a printer's form takes; the texts of a poster are larger. */
const largestFont = 72;
const largestOnPoster = 400;

/** Office printers leave a few millimetres white at the edge of a sheet. */
function whiteEdge({ paper, label, grid }: LabelSize): number {
  const isLabelOfSheet = grid.rows * grid.columns > 1 || paper.width_mm >= 210;
  return isLabelOfSheet ? Math.max(5, label.width_mm / 21) : Math.max(1, label.height_mm / 25);
}

/** Of 32 digits, with what must stay white beside it. */
const longestCode = 231;
const [finestModuleMm, broadestModuleMm] = [0.25, 0.5];

/** On a large label a barcode is scanned from farther away. Every code of the shop still fits. */
function withLegibleCode(object: LabelObject): LabelObject {
  if (object.type !== 'barcode') return object;
  const fitting = Math.floor((object.width_mm / longestCode) * 8) / 8;
  return { ...object, min_module_mm: Math.max(finestModuleMm, Math.min(broadestModuleMm, fitting)) };
}

/** A complete label, ready to be printed. */
export function plainTemplate(size: LabelSize, { plainFonts, plainLayout }: PlainLabels): LabelTemplate {
  const fonts = plainFonts(size.label, largestOnPoster);
  const layout = plainLayout({ ...size.label, margin_mm: whiteEdge(size) }, fonts);
  const objects = layout.objects.map(withLegibleCode);
  return templateOf({ ...layout, ...size, objects, paper: { ...size.paper, orientation: 'portrait' } }, fonts);
}

/** The shop's ready labels have things for offers and for photos that lie over one another; here each would be in the way. */
const ofEveryProduct = (objects: readonly LabelObject[]): LabelObject[] =>
  objects
    .filter(({ only_with = [] }) => only_with.length === 0)
    .map(({ only_with: _with, only_without: _without, ...object }) => object);

/** What the chosen printer has now: another device's template, or labels that nobody designed. */
export function templateOfPrinter(current: Partial<LabelTemplate>, { plainLayout }: PlainLabels): LabelTemplate | null {
  const { width, height, margin = 0, nameFont, priceFont, specFont, design_layout: layout } = current;
  if (!width || !height || !nameFont || !priceFont || !specFont) return null;
  const fonts = { name: nameFont, price: priceFont, specification: specFont };
  if (layout) return templateOf({ ...layout, objects: joinFrames(ofEveryProduct(layout.objects)) }, fonts);
  return templateOf(plainLayout({ width_mm: width, height_mm: height, margin_mm: margin }, fonts), fonts);
}

function templateOf(design_layout: LabelLayout, fonts: PrinterProfile['fonts']): LabelTemplate {
  const { paper } = design_layout;
  return {
    id: `template-${randomHex()}`,
    name: sizeName(design_layout),
    width: paper.width_mm,
    height: paper.height_mm,
    margin: paper.margin_mm,
    nameFont: Math.min(largestFont, fonts.name),
    priceFont: Math.min(largestFont, fonts.price),
    specFont: Math.min(largestFont, fonts.specification),
    design_layout,
  };
}

/** The designer's own sizes are in the layout; these are what a printer's form shows of it. */
export function withLayout(template: LabelTemplate, layout: LabelLayout): LabelTemplate {
  const { width_mm: width, height_mm: height, margin_mm: margin } = layout.paper;
  return { ...template, width, height, margin, design_layout: layout };
}
