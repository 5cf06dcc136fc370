import { isAndroidApp } from '../../core/host/mode';
import { provideLater } from '../../core/later-areas';
import { startPreferenceKey } from './preference-key';
import { startSkipBadges } from './skip-badges';
import { startSkipSwipes } from './skip-swipe';
import { isSkipped } from './skipped-fields';

/** Where the phone's cursor begins in a product, and which fields it passes over. */
export function startCursor(): void {
  if (!isAndroidApp()) return;
  window.VarnoAndroidEditorSkip = { isSkipped };
  startSkipSwipes();
  startSkipBadges();
  provideLater('cursor-choice', 'chooseCursorField');
  startPreferenceKey();
}
