import type { LabelLayout, LabelObject, TextObject } from '../../../contract/label-layout';
import type { PrinterProfile } from '../../../contract/label-print';

interface Area {
  x_mm: number;
  y_mm: number;
  width_mm: number;
  height_mm: number;
}

const mmPerPoint = 25.4 / 72;
/** Room for a line of text; Chinese characters are as high as the font. */
const lineMm = (points: number): number => points * mmPerPoint * 1.2;

/** An EAN-13 with what must stay white beside it, on every printer. */
const narrowestBarcodeMm = 29;
/** The same for the 14 digits that cartons have. */
const cartonBarcodeMm = 34;
const captionPoints = 6;
/** Above and below the price, whose comma would else reach into the bars. */
const airMm = 0.4;

/** That a printer's form takes. */
const largestFont = 72;

/** A name of two lines takes a quarter of the label, the price nearly half. Posters have larger ones than any form. */
export function plainFonts(
  { width_mm, height_mm }: { width_mm: number; height_mm: number },
  largest = largestFont,
): PrinterProfile['fonts'] {
  const side = Math.min(height_mm, width_mm * 0.65);
  const points = (share: number): number => Math.min(largest, Math.max(4, Math.round(side * share)));
  return { name: points(0.3), price: points(1.1), specification: points(0.2) };
}

/** The label of those who have designed none: name, price, contents, barcode and date on paper of any size. */
export function plainLayout(
  paper: { width_mm: number; height_mm: number; margin_mm: number },
  fonts: PrinterProfile['fonts'],
): LabelLayout {
  const { width_mm, height_mm, margin_mm: margin } = paper;
  const inner = { x_mm: margin, y_mm: margin, width_mm: width_mm - 2 * margin, height_mm: height_mm - 2 * margin };
  const hasBarcode = inner.width_mm >= narrowestBarcodeMm && inner.height_mm >= 18;
  const foot = footOf(inner, fonts.specification, hasBarcode);
  const name = { ...inner, height_mm: Math.min(2 * lineMm(fonts.name), inner.height_mm / 3) };
  const priceTop = margin + name.height_mm + airMm;
  const price = { ...inner, y_mm: priceTop, height_mm: foot.top - airMm - priceTop };
  const look = { bold: true, word_wrap: true, line_spacing_mm: 0.4 };
  return {
    schema: 1,
    paper: { width_mm, height_mm, margin_mm: margin, orientation: 'portrait' },
    label: { width_mm, height_mm },
    grid: { rows: 1, columns: 1 },
    objects: [
      shown('product_name', name, fonts.name, look),
      shown('final_price', price, fonts.price, { bold: true, align: 'center' }),
      shown('net_content', foot.contents, fonts.specification, { align: foot.isInOneRow ? 'right' : 'left' }),
      shown('fr3_date_iso', foot.date, fonts.specification, { align: 'right' }),
      hasBarcode ? barcodeIn(foot.code) : shown('barcode', foot.code, fonts.specification, { align: 'center' }),
    ],
  };
}

interface Foot {
  top: number;
  /** The notes stand beside the barcode, else above it. */
  isInOneRow: boolean;
  code: Area;
  contents: Area;
  date: Area;
}

function footOf(inner: Area, notePoints: number, hasBarcode: boolean): Foot {
  const { x_mm, width_mm: width, height_mm: height } = inner;
  const end = inner.y_mm + height;
  // A date is nearly as wide as six Chinese characters.
  const notesWidth = 6 * notePoints * mmPerPoint;
  const noteHeight = Math.min(lineMm(notePoints), height / 6);
  const codeHeight = hasBarcode ? Math.max(6.5, Math.min(height * 0.3, Math.max(12, 2 * noteHeight))) : noteHeight;
  const code = { x_mm, y_mm: end - codeHeight, width_mm: width, height_mm: codeHeight };
  if (hasBarcode && width >= cartonBarcodeMm + notesWidth) {
    const note = { ...code, x_mm: x_mm + width - notesWidth, width_mm: notesWidth, height_mm: noteHeight };
    return {
      top: code.y_mm,
      isInOneRow: true,
      code: { ...code, width_mm: width - notesWidth },
      contents: note,
      date: { ...note, y_mm: end - noteHeight },
    };
  }
  const top = code.y_mm - noteHeight;
  const note = { x_mm, y_mm: top, width_mm: width / 2, height_mm: noteHeight };
  return { top, isInOneRow: false, code, contents: note, date: { ...note, x_mm: x_mm + width / 2 } };
}

const shown = (field: string, area: Area, points: number, look: Partial<TextObject>): TextObject => ({
  type: 'field',
  id: field,
  field,
  ...area,
  font_size_pt: points,
  vertical_align: 'middle',
  auto_fit: true,
  ...look,
});

const barcodeIn = (area: Area): LabelObject => ({
  type: 'barcode',
  id: 'barcode',
  field: 'barcode',
  ...area,
  font_size_pt: captionPoints,
  align: 'center',
});
