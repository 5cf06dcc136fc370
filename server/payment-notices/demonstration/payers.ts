/*
 * Invents the people on the other side of demonstration payments and draws their portraits.
 * drawPayer and payee fill only the counterparty fields of a payment, taking every choice from the
 * random source they are given, so a seeded source repeats the same people. The portraits are made
 * once, when the module loads, as PNG data addresses that payers and demonstration accounts share.
 */
import { crc32, deflateSync } from 'node:zlib';
import type { Random } from '../../store/demo/random';
import type { PaymentFacts } from '../records/movements';

/**
 * Follows the payment facts by itself: every field there whose name begins with counterparty_ is
 * allowed here, and each may be absent.
 */
type Counterparty = Partial<Pick<PaymentFacts, Extract<keyof PaymentFacts, `counterparty_${string}`>>>;

const people = [
  'Marta Giménez',
  'Juan Pablo Ferreyra',
  'Lucía Sandoval',
  'Néstor Quiroga',
  '陈晓雯',
  'Rocío Benítez',
  'Diego Armando Acosta',
  '王建军',
  'María de los Ángeles Etcheverry Ruiz Díaz',
  'Sofía Paz',
  'Hernán Villalba',
  'Zulma Ortiz',
  'Ezequiel Rojas',
  '林芳',
  'Ñusta Mamani',
  'Gustavo Peralta',
] as const;

function digits(random: Random, count: number): string {
  let text = '';
  // Draws come in blocks of nine, padded so that leading zeros survive; for 22 digits three blocks
  // are drawn and the last five digits cut off.
  while (text.length < count) text += String(random.whole(0, 999_999_999)).padStart(9, '0');
  return text.slice(0, count);
}

/**
 * Decomposing parts a letter from its accent, and the accent is then dropped: é becomes e. Nothing
 * is left of a name in Chinese characters.
 */
const plainLetters = (name: string): string => name.normalize('NFD').replace(/[^a-z ]/gi, '');

/** Who sends a transfer says who he is; of one who scans a code the provider often knows no more than a nickname. */
export function drawPayer(random: Random, isTransfer: boolean): Counterparty {
  const name = random.of(people);
  // Néstor Quiroga becomes NESTORQUI. A name without Latin letters leaves an empty text and gets
  // CLIENTE with three digits instead.
  const nickname = plainLetters(name).toUpperCase().replaceAll(' ', '').slice(0, 9) || `CLIENTE${digits(random, 3)}`;
  const counterparty_id = digits(random, 9);
  // A transfer never ends here; of the other payments about six in ten carry only the nickname,
  // without tax id or portrait.
  if (!isTransfer && random.chance(0.6))
    return { counterparty_id, counterparty_name: nickname, counterparty_name_source: 'payer.nickname' };
  return {
    counterparty_id,
    counterparty_name: name,
    counterparty_name_source: isTransfer ? 'transfer.holder' : 'payer.name',
    ...(random.chance(0.3) ? { counterparty_nickname: nickname } : {}),
    counterparty_tax_id_type: 'CUIL',
    counterparty_tax_id: `${random.of(['20', '23', '27'])}${digits(random, 9)}`,
    ...(isTransfer && random.chance(0.5) ? { counterparty_cbu: digits(random, 22) } : {}),
    ...(isTransfer ? accountKey(random, nickname) : {}),
    ...(random.chance(0.15) ? { counterparty_avatar_data: random.of(portraits) } : {}),
  };
}

const words = ['mate', 'luna', 'rio', 'tango', 'pampa', 'ceibo'] as const;

const accountKey = (random: Random, nickname: string): Counterparty => ({
  counterparty_alias: `${nickname.toLowerCase().slice(0, 6)}.${random.of(words)}.${random.of(words)}`,
  counterparty_cvu: `00000${digits(random, 17)}`,
});

/** Whom the shop pays. */
export const payee = (random: Random, name: string): Counterparty => ({
  counterparty_id: digits(random, 9),
  counterparty_name: name,
  counterparty_name_source: 'collector.name',
  counterparty_tax_id_type: 'CUIT',
  counterparty_tax_id: `30${digits(random, 9)}`,
});

const side = 40;
const colours = [
  [0x3f, 0x7d, 0x6e],
  [0x8a, 0x5a, 0x44],
  [0x4b, 0x62, 0x96],
  [0x9a, 0x4f, 0x6d],
] as const;

/** A head and shoulders, as a PNG of two colours. */
function drawPortrait(colour: readonly number[]): string {
  const rows = Array.from({ length: side }, (_, y) => {
    // One byte for the row's filter, left at zero for none, then eight pixels to a byte; the side
    // must therefore be divisible by 8.
    const bits = Buffer.alloc(1 + side / 8);
    for (let x = 0; x < side; x++) {
      const place = 1 + Math.floor(x / 8);
      // The leftmost pixel is the highest bit: x = 10 sets 32 in the second pixel byte. Adding
      // works because each bit is visited once. Half a pixel is added to test its centre.
      if (isFigure(x + 0.5, y + 0.5)) bits.writeUInt8(bits.readUInt8(place) + 2 ** (7 - (x % 8)), place);
    }
    return bits;
  });
  const header = Buffer.from([0, 0, 0, side, 0, 0, 0, side, 1, 3, 0, 0, 0]);
  // A clear bit takes the first colour and a set one the second, so the figure is light on a
  // coloured ground.
  const palette = Buffer.from([...colour, 0xf6, 0xee, 0xe2]);
  const picture = Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('PLTE', palette),
    chunk('IDAT', deflateSync(Buffer.concat(rows), { level: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
  return `data:image/png;base64,${picture.toString('base64')}`;
}

/**
 * The head is a circle; the shoulders are one centred on the lower edge, so only its upper half
 * shows. The numbers fit a side of 40.
 */
const isFigure = (x: number, y: number): boolean =>
  Math.hypot(x - 20, y - 15) < 7.5 || Math.hypot((x - 20) / 14, (y - 40) / 14) < 1;

function chunk(name: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), content]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  // The length counts the content alone, while the checksum also covers the name.
  length.writeUInt32BE(content.length);
  sum.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, sum]);
}

/**
 * Stays below everything that drawing uses: isFigure is a constant and can't be called before its
 * own line has run.
 */
export const portraits = colours.map(drawPortrait);
