/** What a label looks like: made in the designer, kept on the device, drawn by the server and by the phone. */

/** What texts can be set in; each in a bold cut, too. Chinese characters are always those of the first. */
export const labelFonts = ['default', 'oswald', 'montserrat', 'merriweather'] as const;
export type LabelFont = (typeof labelFonts)[number];

/** What only some products have: a photo, or a lower price in the shop's own offer. Only the server knows. */
export type LabelTrait = 'photo' | 'offer';

/** Millimetres from the label's upper left corner; turned about its own centre. */
interface Placed {
  id: string;
  x_mm: number;
  y_mm: number;
  width_mm: number;
  height_mm: number;
  /** Degrees, clockwise. */
  rotation?: number;
  /** "#rrggbb"; black without one. */
  color?: string;
  /** Only on labels of products that have all of these … */
  only_with?: LabelTrait[];
  /** … and none of these. */
  only_without?: LabelTrait[];
}

/** What only the designer can bring onto paper: `compileForPrint` makes a table of it, which lies under the text. */
export const frameStyles = ['fill_color', 'border_color', 'border_preset'] as const satisfies (keyof TextFrame)[];

export interface TextFrame {
  fill_color?: string;
  border_color?: string;
  border_preset?: 'none' | 'box' | 'top_bottom' | 'bottom';
}

export interface TextObject extends Placed, TextFrame {
  type: 'text' | 'field';
  text?: string;
  /** The key of a product's field. */
  field?: string;
  font_family?: string;
  bold?: boolean;
  italic?: boolean;
  font_size_pt?: number;
  align?: 'left' | 'center' | 'right';
  vertical_align?: 'top' | 'middle' | 'bottom';
  /** Above and below the text. */
  vertical_padding_mm?: [number, number];
  word_wrap?: boolean;
  max_lines?: number;
  line_spacing_mm?: number;
  letter_spacing_mm?: number;
  underline?: boolean;
  strikethrough?: boolean;
  /** Smaller until it fits. */
  auto_fit?: boolean;
  /** No smaller than this: the end of the text is left out instead. */
  least_font_size_pt?: number;
  /** "short": without decimals that are nothing. */
  number_format?: 'plain' | 'money_us' | 'short';
  currency_symbol?: boolean;
  prefix?: string;
  suffix?: string;
  text_layout?: 'lines';
}

export interface BarcodeObject extends Placed {
  type: 'barcode';
  /** A fixed value in place of the product's. */
  text?: string;
  field?: string;
  encoding?: 'AUTO' | 'EAN13' | 'EAN8' | 'UPC' | 'CODE128' | 'CODE39';
  min_module_mm?: number;
  text_position?: 'above' | 'below' | 'none';
  /** Where the bars don't fit, the characters stand alone: the label comes out all the same. */
  may_be_text?: boolean;
  font_size_pt?: number;
  align?: 'left' | 'center' | 'right';
}

export interface StrokeObject extends Placed {
  type: 'line' | 'rect';
  stroke_mm?: number;
}

/** The frame of a text. */
export interface TableObject extends Placed, TextFrame {
  type: 'table';
  stroke_mm?: number;
}

/** The product's photo, as large as it fits. */
export interface PhotoObject extends Placed {
  type: 'photo';
}

export type LabelObject = TextObject | BarcodeObject | StrokeObject | TableObject | PhotoObject;

export interface LabelLayout {
  schema: 1;
  paper: { width_mm: number; height_mm: number; margin_mm: number; orientation: 'portrait' | 'landscape' };
  label: { width_mm: number; height_mm: number };
  /** Labels on one sheet. */
  grid: { rows: number; columns: number };
  /** Later ones lie over earlier ones. */
  objects: LabelObject[];
}

export const mostLabelObjects = 100;

/** What a label can show of a product, in the order in which the designer offers it. */
export const productFields: Readonly<Record<string, string>> = {
  product_name: '品名',
  final_price: '售价',
  promotion_price: '促销价',
  fr3_unit_price: '单位价格',
  barcode: '条码数字',
  net_content: '规格和单位',
  specification: '规格',
  unit: '单位',
  fr3_date_iso: '日期',
  fr3_date_short: '日期（月-日）',
  source_updated_at: '更新时间',
  chinese_name: '中文品名',
  fr3_price_without_tax: '不含税价',
  carton_price: '整箱价',
  cost_price: '成本价',
  fr3_price_code: '价格编码',
};

/** Labels as they are sold in rolls: width and height in millimetres. */
export const labelRolls = [
  [50, 25],
  [50, 30],
  [60, 40],
  [80, 50],
  [100, 50],
] as const;

export interface LabelTemplate {
  id: string;
  name: string;
  /** Paper, in millimetres. */
  width: number;
  height: number;
  margin: number;
  nameFont: number;
  priceFont: number;
  specFont: number;
  design_layout?: LabelLayout;
}
