/*
 * Puts five questions about the host to five imitated hosts, each made of a user agent token, a
 * bridge object and a class on the root element. Every question is asked of every host, so a wrong
 * yes fails as well as a missing one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { pretendHost } from '../../ui/page-under-test';
import {
  isAndroidApp,
  isAndroidFullCatalogMode,
  isNativeApp,
  isWindowsFullCatalogMode,
  isWindowsProductClient,
} from './mode';

const questions = {
  isAndroidApp,
  isWindowsProductClient,
  isNativeApp,
  isWindowsFullCatalogMode,
  isAndroidFullCatalogMode,
};

afterEach(() => {
  pretendHost();
  vi.unstubAllGlobals();
  document.documentElement.className = '';
});

// The last column follows the order of the keys in questions, because the answers are compared as
// an ordered list. The empty bridge makes the old phone app: still native, but without the full
// catalogue.
test.each<[string, token: string, bridge: object | undefined, mark: string, yes: (keyof typeof questions)[]]>([
  ['a browser', '', undefined, 'android-native-shell', []],
  ['a browser opened as the desktop shell', '', undefined, 'windows-native-shell', ['isWindowsFullCatalogMode']],
  [
    'the desktop shell',
    'VarnoWindows/2.0',
    undefined,
    'windows-native-shell',
    ['isWindowsProductClient', 'isNativeApp', 'isWindowsFullCatalogMode'],
  ],
  [
    'the phone app',
    'VarnoAndroid/3.0',
    { searchProductBackupProductsPage: () => '{}' },
    'android-native-shell',
    ['isAndroidApp', 'isNativeApp', 'isAndroidFullCatalogMode'],
  ],
  ['an old phone app', 'VarnoAndroid/1.0', {}, 'android-native-shell', ['isAndroidApp', 'isNativeApp']],
])('%s is known for what it is', (_, token, bridge, mark, yes) => {
  pretendHost(token);
  vi.stubGlobal('VarnoAndroid', bridge);
  document.documentElement.className = mark;
  const answers = Object.entries(questions).map(([name, ask]) => (ask() ? name : ''));
  expect(answers.filter(Boolean)).toEqual(yes);
});
