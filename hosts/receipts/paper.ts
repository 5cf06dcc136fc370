/*
 * Turns a receipt into lines of text and draws such lines as a picture. paperLines sets the order
 * of the parts and leaves out those that don't apply; row, wrap and centred fit the words to the
 * columns. paperPicture then takes the finished lines and gives each letter its place. Both halves
 * measure letters with widthOf, so what lines up in the text lines up in the picture as well.
 */
import type { ReceiptPrintModel } from '../../client/checkout/services';

/** The terminal's paper: 384 dots wide, 32 letters in a line. */

interface PaperLine {
  text: string;
  isTall?: boolean;
}

const columns = 32;
const dotsPerLetter = 12;
const lineHeight = 26;
const rule: PaperLine = { text: '-'.repeat(columns) };

/** Chinese letters take two places. */
const widthOf = (letter: string): number => (/[\u2e80-\uffdc]/.test(letter) ? 2 : 1);
/**
 * Spreading goes by whole characters, so one made of two surrogates is counted once, as two places
 * wide.
 */
const lengthOf = (text: string): number => [...text].reduce((length, letter) => length + widthOf(letter), 0);

/**
 * Grouping is asked for even with four digits before the comma: 568000 cents become 5.680,00.
 */
const amount = new Intl.NumberFormat('es-AR', { minimumFractionDigits: 2, useGrouping: 'always' });
const money = (cents: number): string => amount.format(cents / 100);
const moment = new Intl.DateTimeFormat('es-AR', {
  dateStyle: 'short',
  timeStyle: 'short',
  hourCycle: 'h23',
  timeZone: 'America/Argentina/Buenos_Aires',
});

/**
 * An odd place left over falls to the right: 23 letters leave 9 places, and 4 go in front. Text
 * wider than the paper gets none, since repeat throws on a negative count.
 */
const centred = (text: string): string => ' '.repeat(Math.max(0, (columns - lengthOf(text)) >> 1)) + text;

/** The amount stands at the edge; it goes to a line of its own when the words leave it no room. */
function row(label: string, value: string): string[] {
  // The value is measured by its length alone, so its letters must be one place wide.
  const room = columns - lengthOf(label) - value.length;
  // At least one space has to part the two. "Pendiente de pago" and "300,00" take 17 and 6 places,
  // which leaves 9.
  return room > 0 ? [label + ' '.repeat(room) + value] : [...wrap(label), value.padStart(columns)];
}

function wrap(text: string): string[] {
  // The last line stays open for the next word. The empty one at the start is dropped at the end
  // if a long first word passes it by, and empty text gives no lines at all.
  const lines = [''];
  for (const word of text.split(/\s+/)) {
    const last = lines.at(-1) ?? '';
    const joined = last ? `${last} ${word}` : word;
    if (lengthOf(joined) <= columns) lines[lines.length - 1] = joined;
    else lines.push(...pieces(word));
  }
  return lines.filter(Boolean);
}

function pieces(word: string): string[] {
  const found = [''];
  for (const letter of word) {
    // A Chinese letter is never halved: with 31 places taken it begins the next piece.
    if (lengthOf(found.at(-1) + letter) > columns) found.push('');
    found[found.length - 1] += letter;
  }
  return found;
}

export function paperLines(receipt: ReceiptPrintModel, isReprint = false): PaperLine[] {
  const { register, operator, total_cents, received_cents, change_cents, pending_cents } = receipt;
  const lines = (...texts: string[]): PaperLine[] => texts.map((text) => ({ text }));
  // The amounts are printed as the receipt gives them; nothing is added up here. A single payment
  // needs no line for what was received, and change or debt of zero is left out.
  return [
    ...(receipt.sample ? lines(centred('*** PRUEBA: NO ES UNA VENTA ***')) : []),
    ...(isReprint ? lines(centred('*** REIMPRESIÓN ***')) : []),
    ...lines(...row(moment.format(new Date(receipt.created_at)), `Caja ${register}`), ...wrap(`Cajero ${operator}`)),
    rule,
    ...receipt.items.flatMap((item) => lines(...itemTexts(item))),
    rule,
    ...row('TOTAL', `$ ${money(total_cents)}`).map((text) => ({ text, isTall: true })),
    rule,
    ...lines(...receipt.payments.flatMap(({ label, amount_cents }) => row(label, money(amount_cents)))),
    ...(receipt.payments.length > 1 ? lines(...row('Recibido', money(received_cents))) : []),
    ...(change_cents ? lines(...row('Vuelto', money(change_cents))) : []),
    ...(pending_cents ? lines(...row('Pendiente de pago', money(pending_cents))) : []),
    rule,
    ...lines(centred('¡Gracias por su compra!')),
  ];
}

function itemTexts(item: ReceiptPrintModel['items'][number]): string[] {
  const { title, barcode, quantity, unit_cents, original_cents, discount_cents } = item;
  return [
    ...wrap(title),
    // The shop's own short codes tell a customer nothing.
    ...(barcode.length >= 8 ? [barcode] : []),
    ...row(`${quantity.replace('.', ',')} x ${money(unit_cents)}`, money(original_cents)),
    ...(discount_cents ? row('  Descuento', `-${money(discount_cents)}`) : []),
  ];
}

/** As PNG in base64. */
export function paperPicture(lines: readonly PaperLine[]): string {
  const canvas = document.createElement('canvas');
  canvas.width = columns * dotsPerLetter;
  // A tall line takes the height of two: 17 lines with one tall among them make 18 times 26, or
  // 468 dots.
  canvas.height = lines.reduce((height, { isTall }) => height + lineHeight * (isTall ? 2 : 1), 0);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('浏览器不能画出小票');
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.fillStyle = '#000';
  pen.font = '20px "DejaVu Sans Mono", Menlo, Consolas, monospace';
  pen.textBaseline = 'middle';
  let top = 0;
  for (const { text, isTall } of lines) {
    const stretch = isTall ? 2 : 1;
    // This replaces the transform of the line before, so each line is drawn from its own top. Only
    // the height is stretched, and a tall line still holds 32 letters.
    pen.setTransform(1, 0, 0, stretch, 0, top);
    let column = 0;
    for (const letter of text) {
      // Each letter is set at its own column and squeezed if it is wider, so a font with other
      // widths can't shift the amounts.
      pen.fillText(letter, column * dotsPerLetter, lineHeight / 2, widthOf(letter) * dotsPerLetter);
      column += widthOf(letter);
    }
    top += lineHeight * stretch;
  }
  // Takes off the data URL's beginning, up to the comma.
  return canvas.toDataURL('image/png').replace(/^[^,]*,/, '');
}
