/*
 * Asks the server which Windows and Android packages are published and fits the page to the
 * answer. Versions and sizes are written first, then the links without a package are closed, and
 * the browser is put first if neither exists. The texts are rewritten after that, because the
 * closing steps change only the text keys and not the words.
 */
import { type PublicReleases, releasePaths } from '../../../contract/release';
import { $ } from '../../core/dom';
import type { SiteLanguage } from './language';
import { sizeText } from './size-text';

/** Which packages there are. Whatever there isn't can't be pressed, and the browser comes first until there is one. */
export async function showReleases(language: SiteLanguage): Promise<void> {
  try {
    const reply = await fetch(releasePaths.publicReleases, { cache: 'no-store', credentials: 'same-origin' });
    // A refusal takes the same way as a dead line: the catch below reports it, and the links stay
    // as they were.
    if (!reply.ok) throw new Error(`${reply.status}`);
    const { windows, android }: PublicReleases = await reply.json();
    write('[data-windows-version]', windows.version || '—');
    write('[data-windows-size]', sizeText(windows.size));
    write('[data-android-version]', android.version_name || '—');
    write('[data-android-size]', sizeText(android.size));
    if (!windows.available) closeDownloads('windows');
    if (!android.available) closeDownloads('android');
    if (!windows.available && !android.available) offerBrowser();
    language.writeTexts();
    // Reads the same in both languages, so that it stays right when the visitor changes his.
    write('[data-release-status]', `Windows ${windows.version || '—'} · Android ${android.version_name || '—'}`);
  } catch {
    const isSpanish = language.current === 'es';
    write('[data-release-status]', isSpanish ? 'No se pudo consultar la versión.' : '暂时查不到版本，可以直接下载。');
  }
}

const write = (selector: string, text: string): void => $(selector)?.replaceChildren(text);

function closeDownloads(platform: 'windows' | 'android'): void {
  for (const link of document.querySelectorAll<HTMLElement>(`[data-download="${platform}"]`)) {
    link.setAttribute('aria-disabled', 'true');
    // A link has no disabled state of its own; without an address it can't be followed.
    link.removeAttribute('href');
    link.classList.add('off');
    link.classList.remove('main');
    link.dataset.i18n = link.closest('.hero') ? `${platform}NotPublished` : 'notPublished';
  }
  // It leads to the card, which says more.
  const way = $('[data-android-way]');
  if (platform === 'android' && way) way.dataset.i18n = 'androidNotPublished';
}

function offerBrowser(): void {
  $('[data-release-status]')?.classList.add('nothing');
  const browser = $('[data-browser-way]');
  browser?.classList.add('main');
  // The element is already in the page, so this moves it to the front and makes no copy.
  browser?.parentElement?.prepend(browser);
  const primary = $<HTMLAnchorElement>('[data-mobile-primary]');
  primary?.setAttribute('href', '/login');
  if (primary) primary.dataset.i18n = 'openInBrowser';
}
