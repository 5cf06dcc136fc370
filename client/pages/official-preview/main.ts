/*
 * Starts the site once the page is parsed and joins its parts through one language object. That
 * object comes first, because it collects the Chinese texts from the page before the device and
 * release steps give elements other text keys. Applying the language follows the device step and
 * also draws the feature panel for the first time.
 */
import { holdCurrent } from '../../core/current';
import { $, whenParsed } from '../../core/dom';
import { startDatePicker } from '../../ui/dates/picker';
import { followScrolling, startMenu, startQuestions, startReveal } from './controls';
import { adaptToDevice } from './device';
import { showFeature, startFeatureTabs } from './feature-panel';
import { SiteLanguage } from './language';
import { showReleases } from './releases';

startDatePicker();
whenParsed(startSite);

function startSite(): void {
  const language = new SiteLanguage(showFeature);
  $('[data-language-toggle]')?.addEventListener('click', () => language.apply(language.current === 'es' ? 'zh' : 'es'));
  startMenu();
  startFeatureTabs(() => language.current);
  startQuestions();
  startReveal();
  followScrolling();
  adaptToDevice(navigator.userAgent);
  const releases = showReleases(language);
  language.apply(language.current);
  if (location.pathname === '/download') requestAnimationFrame(() => void showDownloads(releases));
}

/** Whoever asks for the downloads wants to see them, not the head of the page. */
async function showDownloads(releases: Promise<void>): Promise<void> {
  if (location.hash && location.hash !== '#android') return;
  const downloads = $(location.hash || '#downloads');
  downloads?.scrollIntoView();
  // Tells later whether the visitor has scrolled while the releases were fetched; if so, he isn't
  // pulled back.
  const hasStayed = holdCurrent(() => window.scrollY);
  await releases;
  // What there is to download has moved them.
  if (hasStayed()) downloads?.scrollIntoView();
}
