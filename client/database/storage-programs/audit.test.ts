import { describe, expect, test } from 'vitest';
import { audit, type CacheAuditOptions, compareVersionParts } from './audit';
import { type ResourceKind, resource } from './resource';

const origin = 'http://localhost:3000';
/**
 * Sixty-four lowercase hex digits, the shape `readReleasePaths` demands; an asset with any other
 * digest is skipped and its path would not count as listed.
 */
const digest = 'a'.repeat(64);

describe('what a kept file is', () => {
  const listed = ['/rates/boc.svg', '/engine.wasm', '/sounds/ui/tap.wav', '/vendor/x-LICENSE.txt', '/download.html'];
  // `/api/list.png` is listed on purpose: the case below expects it to stay unknown, because the
  // ban on such paths is tested before the release's list.
  const releasePaths = new Set([...listed, '/manifest.webmanifest', '/api/list.png']);
  test.each<[string, ResourceKind, string]>([
    ['/', 'page', '界面页面'],
    ['/login', 'page', '界面页面'],
    ['/checkout.js?v=0123456789abcdef', 'script', '收银与收款相关组件'],
    ['/APP.CSS', 'style', '界面样式'],
    ['/vendor/decoder.wasm', 'scanner', '扫码识别组件'],
    ['/icons/till.png', 'image', '图片与图标'],
    ['/fonts/serif.woff2', 'font', '字体'],
    ['/__varno_release_ready__', 'index', '离线版本索引'],
    ['/rates/boc.svg', 'image', '图片与图标'],
    ['/engine.wasm', 'scanner', '扫码识别组件'],
    ['/sounds/ui/tap.wav', 'media', '操作提示音'],
    ['/vendor/x-LICENSE.txt', 'license', '组件许可与来源说明'],
    ['/download.html', 'page', '界面页面'],
    ['/rates/other.svg', 'unknown', '未识别的内容'],
    ['/vendor/../photos/cow.png', 'unknown', '未识别的内容'],
    ['/api/list.png', 'unknown', '未识别的内容'],
    ['/API.js', 'unknown', '未识别的内容'],
    ['/employee.js', 'unknown', '未识别的内容'],
    ['/employee-card-summary.js', 'script', '团队相关组件'],
    ['http://otro.example/app.js', 'unknown', '未识别的内容'],
  ])('%s: %s, %s', (address, kind, label) => {
    expect(resource(address, origin, releasePaths)).toMatchObject({ kind, label, safe: kind !== 'unknown' });
  });

  test('a request that writes is none of the program’s', () => {
    expect(resource({ url: `${origin}/app.js`, method: 'POST' }, origin, releasePaths).safe).toBe(false);
  });
});

test('versions are compared number by number', () => {
  // The last parts give 9 - 48 = -39, so 1.32.9 is older; compared as text, "9" would come after
  // "4".
  expect(compareVersionParts('1.32.9', '1.32.48')).toBeLessThan(0);
  expect(compareVersionParts('2', '2.0')).toBe(0);
  // All three separators split alike: [1, 33, 1] against [1, 33] leaves 1 - 0 in the third place.
  expect(compareVersionParts('1_33-1', '1.33')).toBeGreaterThan(0);
});

type Kept = Record<string, string | null>;

/** Caches by name, with their files by path; null is an entry that can't be read, and `null` for a cache one that can't be opened. */
function keeping(caches: Record<string, Kept | null>, read: string[] = []): CacheAuditOptions {
  // Opening rejects for a `null` cache, which `auditCache` catches: that cache keeps a count of 0
  // and the next ones are still audited.
  const open = async (name: string) => {
    const files = caches[name];
    if (!files) throw new Error('damaged');
    const keys = async () => Object.keys(files).map((path) => new Request(new URL(path, origin)));
    const match = async (asked: Request | string) => {
      // The audit asks for the release's list by a string and for files by a `Request`, whose
      // address is absolute, so the origin is cut off to find the key.
      const path = typeof asked === 'string' ? asked : asked.url.replace(origin, '');
      read.push(path);
      const text = files[path];
      // An empty text still gets a response, of 0 bytes; an entry with `null` gives undefined,
      // which `sizeOf` turns into an unknown size.
      return text === null || text === undefined ? undefined : new Response(text);
    };
    return { keys, match } as unknown as Cache;
  };
  return { cacheStorage: { keys: async () => Object.keys(caches), open }, origin };
}

const program = { '/app.js': 'abc' };
/**
 * The order matters: `keys` hands the names over as they stand here, and only caches before the
 * first one in use can be a rollback or a candidate. 1.33 comes after 1.32.48 and is newer, so it
 * stays protected.
 */
const releases = {
  'lumatra-shell-1.32.9': program,
  'lumatra-shell-web-1.32.46': program,
  'lumatra-shell-web-1.32.47': program,
  'lumatra-shell-web-1.32.48': program,
  'lumatra-shell-web-1.33': program,
};
const inUse = { protectedNames: ['lumatra-shell-web-1.32.48'] };
const proven = { provenCurrent: true, workersVerified: true, singleClient: true };
/**
 * Not the newest older release, so the cases can tell a proven way back (1.32.46) from the
 * fallback, the last eligible one (1.32.47).
 */
const verifiedRollbackNames = ['lumatra-shell-web-1.32.46'];

describe('which release could go', () => {
  test.each<[string, Partial<CacheAuditOptions>, string[]]>([
    ['without one in use all stay', proven, ['protected', 'protected', 'protected', 'protected', 'protected']],
    [
      'without a proven way back the newest older one is it',
      { ...inUse, ...proven },
      ['protected', 'protected', 'rollback', 'active', 'protected'],
    ],
    [
      'with one, the others older than the one in use could go',
      { ...inUse, ...proven, verifiedRollbackNames },
      ['candidate', 'rollback', 'candidate', 'active', 'protected'],
    ],
    [
      'while another window is open none could',
      { ...inUse, ...proven, singleClient: false, verifiedRollbackNames },
      ['protected', 'rollback', 'protected', 'active', 'protected'],
    ],
  ])('%s', async (_title, options, expected) => {
    // The options come last, so a case can override what `keeping` supplies.
    const { caches } = await audit({ ...keeping(releases), ...options });
    expect(caches.map(({ cleanup }) => cleanup)).toEqual(expected);
  });
});

test('a cache with anything else in it has no size and stays, and nothing else is read', async () => {
  const read: string[] = [];
  const found = await audit({
    ...keeping(
      {
        'lumatra-shell-web-1.1': { ...program, '/api/ventas': 'secreto' },
        'lumatra-shell-web-1.2': { ...program, '/old.js': null },
        'lumatra-shell-web-1.3': null,
        fotos: program,
        'lumatra-shell-web-1.32.48': program,
      },
      read,
    ),
    ...inUse,
    ...proven,
  });
  // `fotos` holds a readable program file, so its 3 bytes are known, but its name isn't that of a
  // release: it has a size and still isn't `programOnly`.
  expect(
    found.caches.map(({ version, bytes, programOnly, cleanup }) => [version, bytes, programOnly, cleanup]),
  ).toEqual([
    ['1.1', null, false, 'protected'],
    ['1.2', null, false, 'protected'],
    ['1.3', null, false, 'protected'],
    ['未知', 3, false, 'protected'],
    ['1.32.48', 3, true, 'active'],
  ]);
  // Groups stand in the order in which their kinds first turn up: `/app.js` opens the scripts,
  // then `/api/ventas` the unknown ones.
  expect(found.caches[0]?.groups[1]).toMatchObject({ label: '未识别的内容', count: 1, unknownSize: true });
  expect(read).not.toContain('/api/ventas');
});

test('files that the release lists count, and of each kind the five largest are named', async () => {
  // File number n has n bytes, so the 21 files add up to 0 + 1 + … + 20 = 210, and the first one
  // checks that 0 bytes is a known size.
  const files: Kept = Object.fromEntries(
    Array.from({ length: 21 }, (_, place) => [`/a/${place}.png`, 'x'.repeat(place)]),
  );
  const assets = Object.keys(files).map((url) => ({ url, sha256: digest }));
  // No rule by path fits `/a/…png`, so the pictures are recognised through this list alone. The
  // list is itself an entry of the cache, which makes 22.
  const cache = { ...files, '/__varno_release_manifest__': JSON.stringify({ assets }) };
  const progress: number[] = [];
  const { caches } = await audit({
    ...keeping({ 'lumatra-shell-web-1.1': cache }),
    onProgress: (examined) => progress.push(examined),
  });
  const [pictures] = caches[0]?.groups ?? [];
  expect(pictures).toMatchObject({ count: 21, bytes: 210 });
  expect(pictures?.largest.map(({ bytes }) => bytes)).toEqual([20, 19, 18, 17, 16]);
  // One report after the twentieth entry, and one when the cache is finished, at 21 pictures and
  // the list.
  expect(progress).toEqual([20, 22]);
});
