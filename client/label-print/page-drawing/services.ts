import type { LabelLayout, LabelTemplate } from '../../../contract/label-layout';
import type { PrinterProfile } from '../../../contract/label-print';
import type { InkBounds } from '../drawing/dots';
import type { FieldTexts, LabelContext } from '../drawing/field-texts';
import type { PrintableBand } from '../drawing/label';

/** A label as a phone's printer takes it. */
export interface LabelRaster {
  width: number;
  height: number;
  dpi: number;
  /** Row by row, the highest bit first; 1 is white. */
  white_bits_base64: string;
  fields: FieldTexts;
  /** By the object's id; all barcodes go by "barcode". */
  layout_ink: Record<string, InkBounds | null>;
}

/** Labels drawn by the phone, without the server. */
export interface ImmediateLabel {
  supports(template: LabelTemplate): boolean;
  /** Loads the fonts; false for a template that isn't supported. */
  prepare(template: LabelTemplate): Promise<boolean>;
  /** Only after `prepare`. Fails with a message for the user. */
  render(
    template: LabelTemplate,
    context: LabelContext,
    overrides?: Readonly<Record<string, unknown>>,
    timestamp?: string,
    printable?: PrintableBand | null,
    options?: { includeInkBounds?: boolean },
  ): Promise<LabelRaster>;
  fields(context: LabelContext, overrides?: Readonly<Record<string, unknown>>, timestamp?: string): FieldTexts;
}

/** Labels on the screen, drawn by what prints them. */
export interface LabelDrawing {
  /** Those that the layout's texts are set in. */
  loadFonts(layout: LabelLayout): Promise<void>;
  fields: ImmediateLabel['fields'];
  /** Points that suit a label of this size. */
  plainFonts(label: { width_mm: number; height_mm: number }, largest?: number): PrinterProfile['fonts'];
  /** The label of those who have designed none, on paper of any size. */
  plainLayout(
    paper: { width_mm: number; height_mm: number; margin_mm: number },
    fonts: PrinterProfile['fonts'],
  ): LabelLayout;
  /**
   * In colour, and with everything that can be shown; `problems` says by an object's id why it can't. Each pixel is a dot of
   * the printer, for in fewer dots other texts would fit: whoever shows the canvas gives it its size.
   */
  draw(
    layout: LabelLayout,
    fields: FieldTexts,
    dotsPerInch?: number,
  ): { canvas: HTMLCanvasElement; problems: Map<string, string> };
}

declare global {
  interface Window {
    VarnoImmediateLabel?: ImmediateLabel;
    VarnoLabelDrawing?: LabelDrawing;
  }
}
