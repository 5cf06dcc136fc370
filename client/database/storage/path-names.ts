import { $ } from '../../core/dom';

/** What the folders and files of the phone app's pages are for, in words that their owner understands. */

interface PathLabel {
  title: string;
  description: string;
}

/** Tried from top to bottom, on the path in lower case. */
const rules: readonly (readonly [RegExp, title: string, description: string])[] = [
  [/crash/, '异常记录', '程序出错时留下的记录，用于排查问题。'],
  [/oat_primary/, '应用运行加速文件', '系统为了更快打开应用而生成。'],
  [/^cache\/webview$/, '网页缓存', '网页临时保存的内容，需要时会重新生成。'],
  [/^app_webview\/default$/, '网页资料', '可能包含登录状态、网页设置、离线资料和缓存。'],
  [/^app_webview\/profile\s*\d+$/, '网页资料 ', '另一组网页使用的登录状态、设置和缓存。'],
  [/^app_webview$/, '浏览器零散配置', '网页组件自己使用的小文件。'],
  [/indexeddb/, '网页本地数据库', '网页保存的离线资料，可能有还没有同步的内容。'],
  [/(local|session).?storage/s, '网页设置', '网页保存的设置和会话资料。'],
  [/cookie/, '登录状态', '清除后需要重新登录。'],
  [/service.?worker|cache.?storage/s, '离线程序', '网页离线使用和加速加载所需资料。'],
  [/gpu.?cache|shader/s, '画面加速文件', '让画面显示得更快，需要时会重新生成。'],
  [/code.?cache|script/s, '程序加速文件', '让网页程序启动得更快，需要时会重新生成。'],
  [/cache|\/data_\d|\/f_[\da-f]+/, '网页临时缓存文件', '网页临时保存的内容，需要时会重新生成。'],
  [/preferences|settings/, '浏览器偏好设置', '网页组件的显示和使用设置。'],
  [/history/, '网页浏览记录', '打开过的页面地址。'],
  [/network|transportsecurity/, '网络连接辅助资料', '让网页连接得更快、更安全。'],
];
const unknown: PathLabel = { title: '其他应用资料', description: '用途暂未确认，原始文件位置保留在名称提示中。' };

export function storagePathLabel(path: string): PathLabel {
  const plain = path.replaceAll('\\', '/').toLowerCase();
  const [, title, description] = rules.find(([pattern]) => pattern.test(plain)) ?? [];
  if (title === undefined || description === undefined) return unknown;
  // One of several profiles goes by its number.
  return { title: title.endsWith(' ') ? title + (/\d+$/.exec(plain)?.[0] ?? '') : title, description };
}

const groupNames = '.storage-breakdown > .storage-file > .storage-file-info > b';
const filePaths = '.storage-largest-file > :first-child';

/** Names the paths of the phone's report, as often as it is drawn. Computers name their own files. */
export function relabelStoragePaths(): void {
  const panel = $('#storageSpacePanel');
  if (!panel) return;
  const relabel = (): void => {
    for (const element of panel.querySelectorAll<HTMLElement>(`${groupNames}, ${filePaths}`)) nameAnew(element);
  };
  relabel();
  new MutationObserver(relabel).observe(panel, { childList: true, characterData: true, subtree: true });
}

function nameAnew(element: HTMLElement): void {
  const path = element.textContent;
  if (element.dataset.storagePath !== undefined || !/[a-z]/i.test(path)) return;
  const { title, description } = storagePathLabel(path);
  element.dataset.storagePath = path;
  element.title = `原始位置：${path}`;
  element.textContent = title;
  if (element.matches(filePaths)) {
    element.ariaLabel = `${title}，原始位置：${path}`;
    return;
  }
  const note = document.createElement('small');
  note.textContent = description;
  element.after(note);
}
