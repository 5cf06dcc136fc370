import { $, whenParsed } from '../../core/dom';

/** A phone header with the tabs in the top bar, in two rows. Its look is in `integrated-header.css`. */
export function startIntegratedHeader(): void {
  whenParsed(() => {
    const tabs = $('nav.tabs');
    if (tabs && document.documentElement.classList.contains('android-native-shell')) $('.topbar-brand')?.append(tabs);
  });
}
