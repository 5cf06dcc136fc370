/*
 * Sends real and forged pictures through a running test shop and looks at the answers by decoding
 * them again. The two-coloured picture shows whether something was turned, cut or scaled wrongly,
 * since red must stay at the start and blue at the end. All tests share one shop and its accounts,
 * so their order counts: CARLOS must have no picture when the test of the owner's access list
 * begins.
 */
import { type Canvas, createCanvas, loadImage } from '@napi-rs/canvas';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { corePaths, type User } from '../../../contract/core';
import { type DatabaseAccessData, databasePaths } from '../../../contract/database';
import { defaultAvatarGroups, defaultAvatarId } from '../../../contract/default-avatars';
import { priceSharingPaths, type ReferenceSharing } from '../../../contract/price-sharing';
import { largestPhoto, teamPaths } from '../../../contract/team';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';
import { heic } from './heic-under-test';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 0 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const red = [192, 32, 32];
const blue = [32, 64, 192];

/** Red on the left, blue on the right. */
function twoColours(width: number, height: number): Canvas {
  const canvas = createCanvas(width, height);
  const pen = canvas.getContext('2d');
  // The index places the halves: 0 starts at the left edge, 1 at half the width.
  for (const [index, colour] of [red, blue].entries()) {
    pen.fillStyle = `rgb(${colour})`;
    pen.fillRect((index * width) / 2, 0, width / 2, height);
  }
  return canvas;
}

const jpeg = twoColours(64, 32).toBuffer('image/jpeg', 95);
const png = twoColours(64, 32).toBuffer('image/png');
/** Held upright, as phones write it: the sensor's picture, and that it has to be turned to the right. */
const turnedJpeg = Buffer.concat([
  jpeg.subarray(0, 2),
  Buffer.from('ffe100224578696600004d4d002a000000080001011200030000000100060000' + '00000000', 'hex'),
  jpeg.subarray(2),
]);

/**
 * The name says JPEG by default whatever the bytes are, so a PNG or HEIC passes only if its kind
 * is read from its content.
 */
function sent(file: Buffer, name = 'foto.jpg'): FormData {
  const form = new FormData();
  form.append('file', new Blob([new Uint8Array(file)]), name);
  return form;
}

/**
 * Goes through the address for cropping, which keeps the proportions; the one that saves an avatar
 * would cut every picture to a square.
 */
async function convert(file: Buffer): Promise<Buffer> {
  const reply = await owner.request('POST', teamPaths.convertAvatar, sent(file));
  expect([reply.status, reply.headers.get('content-type')]).toEqual([200, 'image/jpeg']);
  return Buffer.from(await reply.arrayBuffer());
}

/** Its size, and its colours at the top left and at the bottom right. */
async function seen(picture: Buffer): Promise<[size: string, first: string, last: string]> {
  const image = await loadImage(picture);
  const pen = createCanvas(image.width, image.height).getContext('2d');
  pen.drawImage(image, 0, 0);
  // JPEG doesn't keep colours exactly, so they are compared loosely: nearly full in all three
  // channels is white, otherwise the stronger of red and blue decides.
  const colourAt = (x: number, y: number): string => {
    const [r = 0, g = 0, b = 0] = pen.getImageData(x, y, 1, 1).data;
    if (r > 240 && g > 240 && b > 240) return 'white';
    return r > b ? 'red' : 'blue';
  };
  // Measured a little inside the corners, away from the edge pixels.
  return [`${image.width}×${image.height}`, colourAt(2, 2), colourAt(image.width - 3, image.height - 3)];
}

// The turned JPEG is stored as 64×32 and shown as 32×64, which brings its red left side to the
// top. The large photo shrinks by 2048 / 4000 to 2048×1536, the screenshot by 2048 / 4096 to
// 500×2048.
test.each<[string, Buffer, [string, string, string]]>([
  ['JPEG', jpeg, ['64×32', 'red', 'blue']],
  ['turned JPEG', turnedJpeg, ['32×64', 'red', 'blue']],
  ['JPEG with a film behind it', Buffer.concat([jpeg, Buffer.alloc(800, 'ffda0002', 'hex')]), ['64×32', 'red', 'blue']],
  ['PNG', png, ['64×32', 'red', 'blue']],
  ['transparent PNG', createCanvas(20, 20).toBuffer('image/png'), ['20×20', 'white', 'white']],
  ['WebP', twoColours(64, 32).toBuffer('image/webp'), ['64×32', 'red', 'blue']],
  ['HEIC', heic, ['64×64', 'red', 'blue']],
  ['large photo', twoColours(4000, 3000).toBuffer('image/jpeg'), ['2048×1536', 'red', 'blue']],
  ['tall screenshot', twoColours(1000, 4096).toBuffer('image/png'), ['500×2048', 'red', 'blue']],
])('a %s becomes a picture that every browser shows', async (_kind, file, expected) => {
  expect(await seen(await convert(file))).toEqual(expected);
});

/** A small file that calls itself a picture of a gigapixel. */
function inflated(file: Buffer, mark: string | number, width: string): Buffer {
  const copy = Buffer.from(file);
  // A number is the offset to write at; a text is searched for, and the writing starts right
  // behind it. The length stays the same and only the stated size changes.
  const at = typeof mark === 'number' ? mark : copy.indexOf(mark, 0, 'latin1') + mark.length;
  copy.write(width, at, 'hex');
  return copy;
}

/**
 * Two sides of 0x8000, which is 32768 each, make 1,073,741,824 pixels, far above the 51 million
 * that are allowed.
 */
const hugeHeic = inflated(heic, 'ispe\0\0\0\0', '0000800000008000');
/**
 * A part of a HEIC begins with four bytes of length before its name, hence the 4 taken off here
 * and below.
 */
const beforeDescription = heic.indexOf('meta') - 4;
const afterDescription = heic.indexOf('mdat') - 4;

// The endless JPEG loses its last two bytes, the end marker, before 200 scan headers are added, so
// they count as part of the picture. Behind an intact end marker the same bytes are accepted
// above. The file described twice has a harmless description first and the huge one second, so a
// check that stopped at the first would let it through.
test.each<[string, Buffer, number, RegExp]>([
  ['a text', Buffer.from('Lista de precios: yerba mate 1 kg, $ 5.450'), 400, /不是图片/],
  [
    'a drawing with a program in it',
    Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"><script/></svg>'),
    400,
    /不是图片/,
  ],
  ['nothing', Buffer.alloc(0), 400, /请选择/],
  ['half a HEIC', heic.subarray(0, 300), 400, /读不了/],
  ['a HEIC of noise', Buffer.concat([heic.subarray(0, 355), Buffer.alloc(4000, 7)]), 400, /读不了/],
  ['a PNG without its picture', png.subarray(0, 60), 400, /读不了/],
  ['a PNG of a gigapixel', inflated(png, 16, '0000800000008000'), 400, /太大/],
  ['a JPEG of a gigapixel', inflated(jpeg, '\xff\xc0\x00\x11\x08', '80008000'), 400, /太大/],
  ['a HEIC of a gigapixel', hugeHeic, 400, /太大/],
  [
    'one that describes itself twice',
    Buffer.concat([heic.subarray(0, afterDescription), hugeHeic.subarray(beforeDescription)]),
    400,
    /太大/,
  ],
  ['a JPEG of endless steps', Buffer.concat([jpeg.subarray(0, -2), Buffer.alloc(800, 'ffda0002', 'hex')]), 400, /太大/],
  ['11 MB', Buffer.concat([jpeg, Buffer.alloc(largestPhoto)]), 413, /过大/],
])('%s is refused in words, whatever its name', async (_kind, file, status, words) => {
  // Both addresses must refuse alike, since an avatar can be sent without having been converted
  // first.
  for (const path of [teamPaths.convertAvatar, teamPaths.avatar])
    expect(await owner.post(path, sent(file))).toMatchObject({
      status,
      body: { detail: expect.stringMatching(words) },
    });
});

const addressOf = async (visitor: Visitor): Promise<string> =>
  (await visitor.get<User>(corePaths.me)).body.avatar_url ?? 'none';

test('a saved picture is drawn anew and shown to whoever is signed in', async () => {
  // Carries data in two places, an Exif block near the start and text behind the end. Neither may
  // be left in what others get to see.
  const secret = Buffer.concat([turnedJpeg, Buffer.from('GPS -34.6037, -58.3816')]);
  expect((await owner.post(teamPaths.avatar, sent(secret))).status).toBe(204);

  const carlos = await shop.signedIn('CARLOS');
  const address = await addressOf(owner);
  const reply = await carlos.request('GET', address);
  const picture = Buffer.from(await reply.arrayBuffer());
  // The turned picture is 32×64, so the square runs from row 16 to row 48 and holds both colours
  // equally.
  expect(await seen(picture)).toEqual(['512×512', 'red', 'blue']);
  expect(picture.toString('latin1')).not.toMatch(/GPS|Exif/);
  expect(reply.headers.get('x-content-type-options')).toBe('nosniff');
  expect((await shop.stranger().get(address)).status).toBe(401);

  // Even if both saves fall in the same millisecond, the stored time grows by one and the address
  // differs.
  await owner.post(teamPaths.avatar, sent(jpeg));
  expect(await addressOf(owner)).not.toBe(address);
});

test('the owner sees the pictures of those whom he lets in', async () => {
  const carlos = await shop.signedIn('CARLOS');
  const pictures = async () => {
    const { grants } = (await owner.get<DatabaseAccessData>(databasePaths.access)).body;
    return grants.filter(({ username }) => username === 'CARLOS').map(({ avatar_url }) => avatar_url);
  };
  // This list gives an empty text for an account without a picture, while the account's own data
  // gives null, which `addressOf` turns into 'none'.
  expect(await pictures()).toEqual(['']);
  await carlos.post(teamPaths.defaultAvatar, { avatar_id: 'animal-004' });
  const [name = ''] = await pictures();
  // What the list gives is used as the name in the address, without a version, and must lead to
  // the drawing that CARLOS chose.
  const shown = await owner.get<string>(teamPaths.avatars + encodeURIComponent(name));
  expect(shown.body).toBe((await owner.get<string>(`${teamPaths.avatars}animal-004`)).body);
  // The address is the same after a change, so it is asked for each time.
  expect(shown.headers.get('cache-control')).toContain('no-cache');

  await carlos.send('DELETE', teamPaths.avatar);
  expect([await addressOf(carlos), ...(await pictures())]).toEqual(['none', '']);
});

test('owners who share their prices see each other’s pictures', async () => {
  const pictures = async () =>
    (await owner.get<ReferenceSharing>(priceSharingPaths.sharing)).body.users.map(({ has_avatar }) => has_avatar);
  // One other owner is listed, and the choice made as HONGYUN below is what turns his entry to
  // true.
  expect(await pictures()).toEqual([false]);
  await (await shop.signedIn('HONGYUN')).post(teamPaths.defaultAvatar, { avatar_id: 'shop-001' });
  expect(await pictures()).toEqual([true]);
});

test('every picture that can be chosen is a drawing of its own', async () => {
  const ids = defaultAvatarGroups.flatMap((group) => group.ids.map((id) => defaultAvatarId(group, id)));
  const drawings = await Promise.all(ids.map(async (id) => (await owner.get<string>(teamPaths.avatars + id)).body));
  // A drawing that stands under two ids counts once in the set, so a double leaves fewer than 104.
  expect(new Set(drawings).size).toBe(104);
  const sizes = await Promise.all(drawings.map(async (drawing) => (await loadImage(Buffer.from(drawing))).width));
  expect(new Set(sizes)).toEqual(new Set([96]));
  // Has the form of an id but isn't among those offered, so it must be refused before it is saved.
  expect(await owner.post(teamPaths.defaultAvatar, { avatar_id: 'fruit-007' })).toMatchObject({
    status: 400,
    body: { field: 'avatar_id' },
  });
});
