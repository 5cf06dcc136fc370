/*
 * Sets up the phone's help inside the Android app, with one closing function for both page and
 * back key.
 */
import { isAndroidApp } from '../../core/host/mode';
import { closeQuestionHelp } from './panel';
import { startTitleHelp } from './title-help';
import { followQuestionMarks } from './triggers';

/** How the phone app explains the page. */
export function start(): void {
  if (!isAndroidApp()) return;
  window.VarnoAndroidQuestionHelp = { close: closeQuestionHelp, consumeBack: closeQuestionHelp };
  startTitleHelp();
  followQuestionMarks();
}
