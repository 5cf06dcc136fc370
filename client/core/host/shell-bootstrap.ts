import { whenParsed } from '../dom';
import { disableBrowserAutofill, disableBrowserAutofillField, keepAutofillOff, watchForFields } from './autofill';
import { hostMarks } from './marks';

/**
 * First script of a page, before its styles and its body: both find the host's marks in place. It blocks the parser, so
 * it reads nothing from storage or the network.
 */

interface Bootstrap {
  /** The page was opened from the disk: there is no server to talk to, and the page's own program stays quiet. */
  readonly fileMode: boolean;
}

declare global {
  interface Window {
    readonly TarvelBootstrap?: Bootstrap;
    disableBrowserAutofill?: typeof disableBrowserAutofill;
    disableBrowserAutofillField?: typeof disableBrowserAutofillField;
  }
}

const root = document.documentElement;
const fileMode = location.protocol === 'file:';

Object.assign(window, {
  TarvelBootstrap: Object.freeze({ fileMode }),
  disableBrowserAutofill,
  disableBrowserAutofillField,
});
markHost();
blockZoom();
keepAutofillOff();
whenParsed(watchForFields);
if (fileMode) {
  root.classList.add('file-mode');
  whenParsed(showFileLaunch);
}

function markHost(): void {
  const marks = hostMarks({
    userAgent: navigator.userAgent,
    search: location.search,
    hasAndroidBridge: Boolean(window.VarnoAndroid),
    // Of the device, not of the window: a small window of a computer can be made large at any time.
    compactScreen: matchMedia('(max-device-width: 900px)').matches,
  });
  if (marks.phoneShell) root.classList.add('android-native-shell');
  if (marks.windowsShell) {
    root.classList.add('windows-native-shell');
    whenParsed(() => document.body.classList.add('windows-native-shell'));
  }
}

/** A till that is zoomed by accident hides its keys. One finger scrolls as ever. */
function blockZoom(): void {
  root.style.touchAction = 'pan-x pan-y';
  const cancel = (event: Event): void => event.preventDefault();
  for (const gesture of ['gesturestart', 'gesturechange', 'gestureend']) {
    document.addEventListener(gesture, cancel, { passive: false });
  }
  document.addEventListener(
    'touchmove',
    (event) => {
      if (event.touches.length > 1) event.preventDefault();
    },
    { passive: false },
  );
}

function showFileLaunch(): void {
  for (const element of document.querySelectorAll('[data-file-only]')) element.classList.remove('hidden');
  for (const element of document.querySelectorAll('[data-server-only]')) element.classList.add('hidden');
}
