/*
 * Builds a folding section with one key for each trial receipt and puts it into the till's
 * settings, where a press hands the sample of that kind to the preview.
 */
import { $, html, setHtml } from '../../core/dom';
import { paperKey } from './detail-keys';
import { preview } from './preview';
import { sample } from './samples';

const trials = [
  ['mixed', '混合付款试打'],
  ['single', '单一付款试打'],
  ['large', '大金额试打'],
] as const;

/** In the till's settings, on terminals that print. */
export function addTrialPrints(): void {
  // The status line within the section also marks it as added, so a second call changes nothing.
  const settings = $('#outageSettingsDialog');
  if (!settings || $('#checkoutReceiptStatus')) return;
  const section = document.createElement('details');
  section.className = 'outage-settings-section';
  setHtml(
    section,
    html`<summary>商米收银小票</summary>
      <div class="outage-paper-trials">
        <p>结账保存后自动出小票；试打不会产生销售记录。</p><div></div>
        <p id="checkoutReceiptStatus" role="status"></p>
      </div>`,
  );
  // The empty div in the markup above takes the keys; a sample is made at the press, not before.
  section
    .querySelector('.outage-paper-trials > div')
    ?.append(...trials.map(([kind, label]) => paperKey(label, () => preview(sample(kind)))));
  const speech = settings.querySelector('#outageSpeechSettings');
  if (speech) speech.after(section);
  else settings.append(section);
}
