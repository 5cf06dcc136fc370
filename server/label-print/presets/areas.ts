/** A piece of a label, in millimetres from its upper left corner. */
export interface Area {
  x_mm: number;
  y_mm: number;
  width_mm: number;
  height_mm: number;
}

export const between = (least: number, value: number, most: number): number => Math.min(most, Math.max(least, value));

/** Finer than any printer; else the same label would have another text wherever it is reckoned. */
const exact = (mm: number): number => Math.round(mm * 1000) / 1000;

const areaOf = (x: number, y: number, width: number, height: number): Area => ({
  x_mm: exact(x),
  y_mm: exact(y),
  width_mm: exact(width),
  height_mm: exact(height),
});

type Cut = (area: Area, mm: number) => [first: Area, second: Area];

/** What is cut off comes first … */
export const cutTop: Cut = ({ x_mm: x, y_mm: y, width_mm: width, height_mm: height }, mm) => [
  areaOf(x, y, width, mm),
  areaOf(x, y + mm, width, height - mm),
];
export const cutLeft: Cut = ({ x_mm: x, y_mm: y, width_mm: width, height_mm: height }, mm) => [
  areaOf(x, y, mm, height),
  areaOf(x + mm, y, width - mm, height),
];
/** … or last, as on the label. */
export const cutBottom: Cut = (area, mm) => cutTop(area, area.height_mm - mm);
export const cutRight: Cut = (area, mm) => cutLeft(area, area.width_mm - mm);

/** Smaller by so much at each side. */
export const inset = ({ x_mm, y_mm, width_mm, height_mm }: Area, beside: number, above: number): Area =>
  areaOf(x_mm + beside, y_mm + above, width_mm - 2 * beside, height_mm - 2 * above);
