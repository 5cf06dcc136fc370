/**
 * Sorts the address of a cached file into a kind, with a label for people and a verdict on whether
 * its content may be read. Foreign addresses and banned paths are ruled out first; then the first
 * pattern that fits decides, with looser patterns for files that the release lists. What fits
 * nothing is unknown, and so not to be read.
 */
const kindLabels = {
  script: '功能程序',
  style: '界面样式',
  page: '界面页面',
  image: '图片与图标',
  font: '字体',
  media: '声音与视频',
  license: '组件许可与来源说明',
  scanner: '扫码识别组件',
  index: '离线版本索引',
  unknown: '未识别的内容',
} as const;

export type ResourceKind = keyof typeof kindLabels;

interface CachedResource {
  kind: ResourceKind;
  /** It is part of the program, and may be read. */
  safe: boolean;
  label: string;
  /**
   * For display: it can carry a version tag after the path, so it is no key for looking the file
   * up again.
   */
  path: string;
}

type Rule = readonly [RegExp, ResourceKind];

/** What business data and other people's pages are kept under: nothing there is ever read. */
const notOfProgram = /^\/(api|developer|employee)([/.]|$)/i;

const byPath: readonly Rule[] = [
  [/^\/(__varno_release_ready__|__varno_release_manifest__|__varno_cache_cleanup__|web-release\.json)$/i, 'index'],
  [/^\/((login|app)(\.html)?)?$/i, 'page'],
  [/^\/vendor\/[\w.-]+\.(wasm|js)$/i, 'scanner'],
  [/^\/[a-z\d][\w.-]*\.js$/i, 'script'],
  [/^\/[a-z\d][\w.-]*\.css$/i, 'style'],
  [/^\/icons\/[\w.-]+\.(png|webp|svg|ico)$/i, 'image'],
  [/^\/fonts\/[\w.-]+\.(woff2?|ttf)$/i, 'font'],
];

/** For files that the release itself lists, wherever they lie. */
const byEnding: readonly Rule[] = [
  [/\.(png|webp|svg|ico|jpe?g|gif)$/i, 'image'],
  [/\.(woff2?|ttf)$/i, 'font'],
  [/\.(wasm|bin)$/i, 'scanner'],
  [/\.(mp3|wav|ogg|mp4|webm)$/i, 'media'],
  [/\.html$/i, 'page'],
  [/^\/manifest\.webmanifest$/i, 'index'],
  [/^\/vendor\/[^/]+(-LICENSE\.txt|-provenance\.json)$/i, 'license'],
];

/** The first that fits the path says more than the kind does. */
const purposes: readonly (readonly [RegExp, string])[] = [
  [/\/app\.js$/, '主页面程序'],
  [/\/sw\.js$/, '离线加载与版本管理程序'],
  [/calculator[^/]*$/, '计算器相关组件'],
  [/(checkout|cashier|payment)[^/]*$/, '收银与收款相关组件'],
  [/(product|catalog)[^/]*$/, '商品相关组件'],
  [/(staff|employee|team)[^/]*$/, '团队相关组件'],
  [/storage[^/]*$/, '存储管理相关组件'],
  [/\/calendar-user-audio\.mp3$/, '日历音乐'],
  [/^\/sounds\/ui\//, '操作提示音'],
  [/\/manifest\.webmanifest$/, '应用安装信息'],
];

/**
 * Only a tag of this shape is shown: `/app.js?v=0123456789abcdef` keeps it, while any other value
 * of `v` is left out of the path.
 */
const versionTag = /^[0-9a-f]{16,64}$/;

/** What a kept file is for, by its address alone. */
export function resource(
  request: string | Pick<Request, 'url' | 'method'>,
  origin: string,
  releasePaths: ReadonlySet<string>,
): CachedResource {
  const { url, method } = typeof request === 'string' ? { url: request, method: 'GET' } : request;
  // Parsing also resolves dots, so `/vendor/../photos/cow.png` is judged as `/photos/cow.png` and
  // can't pass for a vendor file.
  const { origin: place, pathname, searchParams } = new URL(url, origin);
  // Tested before the release's list, so listing a path under `/api/` doesn't make it readable.
  const isForeign = place !== origin || method !== 'GET' || notOfProgram.test(pathname);
  const kind = isForeign ? 'unknown' : kindOf(pathname, releasePaths);
  // Unknown files get no purpose, or `/api/product.json` would be labelled as a part of the
  // program.
  const purpose = kind === 'unknown' ? undefined : purposes.find(([pattern]) => pattern.test(pathname))?.[1];
  const version = searchParams.get('v') ?? '';
  return {
    kind,
    safe: kind !== 'unknown',
    label: purpose ?? kindLabels[kind],
    path: versionTag.test(version) ? `${pathname} · 版本标记 ${version}` : pathname,
  };
}

function kindOf(path: string, releasePaths: ReadonlySet<string>): ResourceKind {
  // The stricter rules come first and win; `/rates/boc.svg` fits none of them and is an image only
  // when listed.
  const rules = releasePaths.has(path) ? [...byPath, ...byEnding] : byPath;
  return rules.find(([pattern]) => pattern.test(path))?.[1] ?? 'unknown';
}

export const kindLabel = (kind: ResourceKind): string => kindLabels[kind];
