/*
 * Builds the test page with the app's bridge and a phone catalogue, then starts the phone's part
 * on it. A test's own answers replace the defaults given here.
 */
import type { Services } from '../../core/services';
import { type OpenInquiry, openInquiry } from '../inquiry-under-test';
import { startPhoneInquiry } from './start';

/** For tests: the inquiry in the phone app, which holds all products of the shop. */
export function openPhoneInquiry(answers: Partial<Services> = {}, storage: Record<string, unknown> = {}): OpenInquiry {
  window.VarnoAndroid = { searchProductBackupProductsPage: () => '{}' };
  const page = openInquiry({
    host: 'VarnoAndroid/1.0.0',
    androidCatalogScope: () => 'shop',
    androidCatalogAvailable: () => true,
    applyAndroidCatalogQuery: () => {},
    refreshAndroidCatalog: async () => true,
    ...answers,
  });
  // The stored values must be there before the start, which reads the chosen keys at once.
  for (const [key, value] of Object.entries(storage)) localStorage.setItem(key, JSON.stringify(value));
  startPhoneInquiry();
  return page;
}

export const methodsKey = 'lumatraAndroidInquirySearchMethodsV1';
