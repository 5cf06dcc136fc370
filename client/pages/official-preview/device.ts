import { $ } from '../../core/dom';

/** Before the language is applied: some elements get another text. */
export function adaptToDevice(userAgent: string): void {
  const isAndroid = /android/i.test(userAgent);
  const isApple = /iphone|ipad|ipod/i.test(userAgent);
  const platforms = $('[data-platform-actions]');
  const androidWay = $('[data-android-way]');
  if (isAndroid && androidWay) platforms?.prepend(androidWay);
  // Nothing of it can be installed there.
  if (isApple) platforms?.classList.add('hidden');
  const primary = $<HTMLAnchorElement>('[data-mobile-primary]');
  if (!primary || !(isAndroid || isApple)) return;
  primary.href = '/download/android';
  primary.dataset.i18n = 'downloadAndroid';
}
