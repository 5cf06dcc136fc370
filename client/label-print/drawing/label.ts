import type {
  LabelLayout,
  LabelObject,
  LabelTrait,
  PhotoObject,
  StrokeObject,
  TableObject,
  TextObject,
} from '../../../contract/label-layout';
import { drawBarcode } from './barcode';
import { type Dots, drawDots } from './dots';
import type { FieldTexts } from './field-texts';
import { objectText } from './object-text';
import { type DrawingTools, dotsOf, dotsPerMm, type Pen, type Printing, type Resolution, usualResolution } from './pen';
import { drawTextBlock, type Room } from './text-block';

/** What a printer's head reaches from side to side. */
export interface PrintableBand {
  left_mm: number;
  right_mm: number;
}

interface Box extends Room {
  x: number;
  y: number;
}

export interface LabelSettings {
  resolution?: Resolution;
  /** On one label, as many as there is memory for. */
  mostDots?: number;
  /** The product's photo in the dots that fit into a box; who can't draw photos leaves their places white. */
  photoFor?: (room: Room) => Dots;
  /** What the product has of what `only_with` and `only_without` ask for. */
  traits?: ReadonlySet<LabelTrait>;
  /** Texts keep within it. */
  printable?: PrintableBand | null;
  /** Hears where each object stands once it is drawn. */
  onDrawn?: (object: LabelObject, box: Box, pen: Pen) => void;
  /** Hears what can't be shown and why; the rest is drawn all the same. */
  onProblem?: (object: LabelObject, error: unknown) => void;
}

const isText = (object: LabelObject): object is TextObject => object.type === 'text' || object.type === 'field';

const usualMostDots = 8_000_000;
const toleranceMm = 0.01;
const usualStrokeMm = 0.125;
const black = '#000000';

export interface DrawnLabel {
  pen: Pen;
  width: number;
  height: number;
}

/** Draws one label. Fails with a message for the user where something can't be shown as it was designed. */
export function drawLabel(
  layout: LabelLayout,
  texts: FieldTexts,
  tools: DrawingTools,
  settings: LabelSettings = {},
): DrawnLabel {
  const { resolution = usualResolution, mostDots = usualMostDots, printable, photoFor, onDrawn, onProblem } = settings;
  const width = dotsOf(layout.label.width_mm, resolution);
  const height = dotsOf(layout.label.height_mm, resolution);
  if (!(width >= 1 && height >= 1 && width * height <= mostDots)) throw new Error('标签尺寸超出范围');
  const pen = tools.newPen(width, height);
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, width, height);
  for (const object of shownObjects(layout, settings.traits)) {
    try {
      const box = boxOf(printable ? withinBand(object, printable) : object, layout, resolution);
      if (object.type === 'photo') drawPhoto(pen, box, photoFor);
      else drawObject(pen, object, box, texts, { ...tools, resolution });
      onDrawn?.(object, box, pen);
    } catch (error) {
      if (!onProblem) throw error;
      onProblem(object, error);
    }
  }
  return { pen, width, height };
}

function shownObjects({ objects }: LabelLayout, traits: ReadonlySet<LabelTrait> = new Set()): LabelObject[] {
  return objects.filter(
    ({ only_with = [], only_without = [] }) =>
      only_with.every((trait) => traits.has(trait)) && !only_without.some((trait) => traits.has(trait)),
  );
}

function withinBand<Of extends LabelObject>(object: Of, { left_mm: left, right_mm: right }: PrintableBand): Of {
  if (!isText(object)) return object;
  const x_mm = Math.max(object.x_mm, left);
  const width_mm = Math.min(object.x_mm + object.width_mm, right) - x_mm;
  if (!(width_mm > 0)) throw new Error(`内容超出打印机可打印宽度：${object.field || object.id}`);
  return { ...object, x_mm, width_mm };
}

function boxOf({ x_mm, y_mm, width_mm, height_mm }: LabelObject, { label }: LabelLayout, resolution: Resolution): Box {
  const isInside =
    [x_mm, y_mm, width_mm, height_mm].every(Number.isFinite) &&
    x_mm >= 0 &&
    y_mm >= 0 &&
    x_mm + width_mm <= label.width_mm + toleranceMm &&
    y_mm + height_mm <= label.height_mm + toleranceMm;
  if (!isInside) throw new Error('内容超出标签范围，请在模板里移回标签内');
  const width = Math.max(1, dotsOf(width_mm, resolution));
  const height = Math.max(1, dotsOf(height_mm, resolution));
  return {
    width,
    height,
    x: Math.min(dotsOf(label.width_mm, resolution) - width, dotsOf(x_mm, resolution)),
    y: Math.min(dotsOf(label.height_mm, resolution) - height, dotsOf(y_mm, resolution)),
  };
}

/** In the middle of its box. Turned dots would be grey, so a photo stands upright on its label. */
function drawPhoto(pen: Pen, box: Box, photoFor: LabelSettings['photoFor']): void {
  const dots = photoFor?.(box);
  if (!dots) return;
  const left = box.x + Math.floor((box.width - dots.width) / 2);
  drawDots(pen, dots, left, box.y + Math.floor((box.height - dots.height) / 2));
}

function drawObject(
  pen: Pen,
  object: Exclude<LabelObject, PhotoObject>,
  box: Box,
  texts: FieldTexts,
  printing: Printing,
): void {
  pen.save();
  turnTo(pen, box, object.rotation ?? 0);
  pen.beginPath();
  pen.rect(0, 0, box.width, box.height);
  pen.clip();
  try {
    if (isText(object)) drawTextBlock(pen, object, objectText(object, texts), box, printing);
    else if (object.type === 'barcode') {
      const value = object.text || (texts[object.field ?? 'barcode'] ?? '');
      drawBarcode(pen, object, value, box, printing);
    } else drawStrokes(pen, object, box, printing.resolution);
  } finally {
    pen.restore();
  }
}

/** Puts the pen's origin into the box's upper left corner, turned about the box's centre. */
function turnTo(pen: Pen, { x, y, width, height }: Box, degrees: number): void {
  const isUpright = degrees % 90 === 0;
  // Bars that end between two dots would come out too broad or too narrow.
  const exact = isUpright ? Math.round : (value: number): number => value;
  const cos = exact(Math.cos((degrees * Math.PI) / 180));
  const sin = exact(Math.sin((degrees * Math.PI) / 180));
  const left = exact(x + (width - cos * width + sin * height) / 2);
  const top = exact(y + (height - sin * width - cos * height) / 2);
  pen.setTransform(cos, sin, -sin, cos, left, top);
}

function drawStrokes(pen: Pen, object: StrokeObject | TableObject, room: Room, resolution: Resolution): void {
  const stroke = Math.max(1, (object.stroke_mm ?? usualStrokeMm) * dotsPerMm(resolution));
  const { width, height } = room;
  if (object.type === 'table') drawFrame(pen, object, room, Math.round(stroke));
  else if (object.type === 'line') {
    pen.fillStyle = object.color ?? black;
    pen.fillRect(0, height - stroke, width, stroke);
  } else {
    pen.strokeStyle = object.color ?? black;
    pen.lineWidth = stroke;
    pen.strokeRect(stroke / 2, stroke / 2, width - stroke, height - stroke);
  }
}

function drawFrame(
  pen: Pen,
  { fill_color: fill, border_color: colour, border_preset: border = 'none' }: TableObject,
  { width, height }: Room,
  stroke: number,
): void {
  if (fill) {
    pen.fillStyle = fill;
    pen.fillRect(0, 0, width, height);
  }
  pen.fillStyle = colour ?? black;
  if (border !== 'none') pen.fillRect(0, height - stroke, width, stroke);
  if (border === 'box' || border === 'top_bottom') pen.fillRect(0, 0, width, stroke);
  if (border === 'box') {
    pen.fillRect(0, 0, stroke, height);
    pen.fillRect(width - stroke, 0, stroke, height);
  }
}
