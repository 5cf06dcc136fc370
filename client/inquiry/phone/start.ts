/*
 * Starts the phone's additions to the inquiry, the search keys first, and does nothing outside the
 * app.
 */
import { isAndroidApp } from '../../core/host/mode';
import { startWayBackToInquiry } from './back';
import { startCategorySearch } from './category-search';
import { startEntryFocus } from './entry-focus';
import { startMethodKeys } from './method-keys';
import { startToolbarFit } from './toolbar';

/** The inquiry in the phone app. */
export function startPhoneInquiry(): void {
  if (!isAndroidApp()) return;
  startMethodKeys();
  startToolbarFit();
  startCategorySearch();
  startEntryFocus();
  // Each call wraps the back key's handler once more.
  startWayBackToInquiry();
}
