import type { LabelLayout, LabelObject, LabelTrait, TextObject } from '../../../contract/label-layout';
import type { PresetRequest, TemplateKind } from '../../../contract/label-print';
import { type Area, between, cutBottom, cutLeft, cutRight, cutTop, inset } from './areas';

/** The handheld's own printer takes paper of this width, and reaches only the middle of it. */
const handheldPaperMm = 58;
const handheldHeadMm = 48;

/** EAN-13 in the finest bars with what must stay white beside them, and the same for the 14 digits of cartons. */
const narrowestCodeMm = 28.5;
const cartonCodeMm = 34;
const modulesOfCarton = 132;
const [finestModuleMm, broadestModuleMm] = [0.25, 0.5];
/** Smaller labels have room for the name and the price alone. An offer's terms belong to its price, so they have none. */
const leastForMore = { width_mm: 30, height_mm: 17 };
/** Smaller ones can't be made out. */
const leastPhotoMm = 9;

const pointsPerMm = 72 / 25.4;

/** By which the label of a kind differs from product to product. */
const traitsOfKind: Readonly<Record<TemplateKind, readonly LabelTrait[]>> = {
  normal: [],
  promo_plain: ['offer'],
  promo: ['offer', 'photo'],
};

/**
 * The shop's ready label of a kind, for customers who stand two metres away: the price is as large as it can be. Offers have
 * a black band; where a product has no offer or no photo, the rest takes their room.
 */
export function readyLayout({ template_kind, width_mm, height_mm }: PresetRequest): LabelLayout {
  const size = { width_mm, height_mm };
  const hasMore = width_mm >= leastForMore.width_mm && height_mm >= leastForMore.height_mm;
  const traits = hasMore ? traitsOfKind[template_kind] : [];
  return {
    schema: 1,
    paper: { ...size, margin_mm: 0, orientation: 'portrait' },
    label: size,
    grid: { rows: 1, columns: 1 },
    objects: choicesOf(traits).flatMap((only_with) => {
      const only_without = traits.filter((trait) => !only_with.includes(trait));
      const condition = traits.length > 0 ? { only_with, only_without } : {};
      const name = [...only_with, ''].join('-');
      return objectsFor(inkArea(size), only_with, hasMore).map((object) => ({
        ...object,
        id: name + object.id,
        ...condition,
      }));
    }),
  };
}

/** Every way to have some of them. */
const choicesOf = (traits: readonly LabelTrait[]): LabelTrait[][] =>
  traits.reduce<LabelTrait[][]>((choices, trait) => choices.flatMap((choice) => [choice, [...choice, trait]]), [[]]);

function inkArea({ width_mm, height_mm }: { width_mm: number; height_mm: number }): Area {
  const edge = between(0.6, Math.min(width_mm, height_mm) * 0.03, 3);
  const beside = width_mm === handheldPaperMm ? (handheldPaperMm - handheldHeadMm) / 2 : 0;
  return inset({ x_mm: 0, y_mm: 0, width_mm, height_mm }, Math.max(edge, beside + 0.3), edge);
}

function objectsFor(whole: Area, has: readonly LabelTrait[], hasMore: boolean): LabelObject[] {
  const { width_mm: width, height_mm: height } = whole;
  const hasOffer = has.includes('offer');
  const airMm = between(0.4, height * 0.022, 1.5);
  const [band, belowBand] = cutTop(whole, hasOffer ? between(2, Math.min(height * 0.14, width * 0.12), 12) : 0);
  const { rest, objects: foot } = hasMore ? footOf(belowBand, height, hasOffer) : { rest: belowBand, objects: [] };
  const { rest: main, objects: photo } = photoIn(rest, has.includes('photo'));
  const [name, price] = cutTop(inset(main, 0, airMm), main.height_mm * 0.34);
  return [
    ...(hasOffer ? bandObjects(band) : []),
    ...photo,
    nameIn(name),
    field(
      hasOffer ? 'promotion_price' : 'final_price',
      inset(price, 0, airMm / 2),
      { ...figures, align: 'center' },
      1.6,
    ),
    ...foot,
  ];
}

/** Two lines; a longer name is smaller, but never too small to be read. */
function nameIn(area: Area): TextObject {
  const name = field('product_name', area, { bold: true, word_wrap: true, line_spacing_mm: 0.3 }, 0.48);
  return { ...name, least_font_size_pt: Math.max(4, Math.round((name.font_size_pt ?? 0) * 0.6)) };
}

const figures = { font_family: 'oswald', bold: true, number_format: 'short' } as const satisfies Partial<TextObject>;

/** What the offer asks for, and the price without it. */
function bandObjects(band: Area): LabelObject[] {
  const [terms, instead] = cutLeft(inset(band, 0.8, band.height_mm * 0.12), band.width_mm * 0.48);
  const look = { ...figures, color: '#ffffff' };
  return [
    { type: 'table', id: 'band', ...band, fill_color: '#000000' },
    field('offer_terms', terms, { ...look, align: 'left' }, 1.1),
    field('offer_instead_of', inset(instead, 0.3, 0), { ...look, align: 'right' }, 0.9),
  ];
}

interface Part {
  objects: LabelObject[];
  /** What it leaves over. */
  rest: Area;
}

/** Barcode, contents and the price by the kilo: for those who stand right before the shelf. */
function footOf(area: Area, height: number, hasOffer: boolean): Part {
  const noteMm = between(1.8, Math.min(height * 0.085, area.width_mm * 0.09), 6);
  const perUnit = hasOffer ? 'offer_unit_price' : 'fr3_unit_price';
  const hasCode = area.width_mm >= narrowestCodeMm;
  const [aboveCode, code] = cutBottom(area, hasCode ? between(6, height * 0.24, 20) : noteMm);
  const notesMm = between(12, area.width_mm * 0.28, 60);
  if (hasCode && area.width_mm - notesMm >= cartonCodeMm) {
    const [bars, notes] = cutRight(code, notesMm);
    const [upper, lower] = cutTop(notes, notes.height_mm / 2);
    return {
      objects: [barcode(bars), note('net_content', upper, 'right'), note(perUnit, lower, 'right')],
      rest: aboveCode,
    };
  }
  const [rest, notes] = cutBottom(aboveCode, noteMm);
  const [left, right] = cutLeft(notes, notes.width_mm * 0.4);
  return {
    objects: [
      hasCode ? barcode(code) : note('barcode', code, 'center'),
      note('net_content', left, 'left'),
      note(perUnit, right, 'right'),
    ],
    rest,
  };
}

/** Beside the texts, or above them on a label that is high and narrow. */
function photoIn(area: Area, hasPhoto: boolean): Part {
  const { width_mm: width, height_mm: height } = area;
  const isHigh = height > width;
  const [photo, rest] = isHigh ? cutTop(area, height * 0.45) : cutLeft(area, Math.min(height, width * 0.32));
  if (!hasPhoto || Math.min(photo.width_mm, photo.height_mm) < leastPhotoMm) return { objects: [], rest: area };
  const gap = Math.min(1, width * 0.02);
  return {
    objects: [{ type: 'photo', id: 'photo', ...inset(photo, 0, gap / 2) }],
    rest: isHigh ? rest : inset(rest, gap, 0),
  };
}

/** `share`: the font's size in parts of the area's height; smaller where a text needs it. */
const field = (name: string, area: Area, look: Partial<TextObject>, share: number): TextObject => ({
  type: 'field',
  id: name,
  field: name,
  ...area,
  font_size_pt: Math.max(4, Math.round(area.height_mm * share * pointsPerMm)),
  vertical_align: 'middle',
  auto_fit: true,
  ...look,
});

const note = (name: string, area: Area, align: 'left' | 'center' | 'right'): TextObject =>
  field(name, area, { align, number_format: 'short' }, 0.8);

/** On large labels it is scanned from farther away. */
const barcode = (area: Area): LabelObject => ({
  type: 'barcode',
  id: 'barcode',
  field: 'barcode',
  may_be_text: true,
  ...area,
  font_size_pt: between(5, Math.round(area.height_mm * 0.7), 10),
  min_module_mm: between(finestModuleMm, Math.floor((area.width_mm / modulesOfCarton) * 8) / 8, broadestModuleMm),
});
