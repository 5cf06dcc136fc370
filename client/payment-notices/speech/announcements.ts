import { services } from '../../core/services';
import { mpConsole } from '../console-state/state';
import type { SpokenPayment } from '../inner-services';
import { defaultSettings } from './settings';
import { page } from './speaker';
import { spokenText } from './spoken-text';

/** Why it must not be said; "" when it may. */
function refusalOf({ direction, status }: SpokenPayment): string {
  if (direction === 'expense') return '这是一笔支出，不作到账播报';
  return status && status !== 'approved' ? '这笔交易尚未成功到账，不能播报成功' : '';
}

export function announcePayment(payment: SpokenPayment, byHand = false): void {
  const refusal = refusalOf(payment);
  if (refusal) {
    if (byHand) services.notice(refusal, true);
    return;
  }
  if (document.hidden) return;
  const settings = mpConsole.settings ?? defaultSettings();
  const text = spokenText(payment, settings);
  // The message takes the place of the one that shows the payment, so it says both.
  const tellSilence = (reason: string): void => services.notice(`${text}（${reason}）`, true);
  const { lang, rate, voice } = settings;
  const phone = window.VarnoAndroid;
  if (typeof phone?.speakMPReceipt === 'function') {
    if (!phone.speakMPReceipt(JSON.stringify({ text, lang, rate }))) tellSilence('手机没能播报出声，请检查语音设置');
  } else if (page.speaker) {
    page.speaker.speak({ text, lang, rate, voice }, (reason) => tellSilence(silenceText(reason)));
  } else tellSilence('这个浏览器不能播报语音');
}

function silenceText(reason: string): string {
  // After a reload browsers stay silent until somebody has used the page.
  if (reason === 'not-allowed') return '请先点一下页面，浏览器才能播报出声';
  return '没能播报出声，请在“播报设置”里换一个声音';
}

export function stopAnnouncements(): void {
  for (const stop of [page.speaker?.stop, () => window.VarnoAndroid?.stopMPReceiptSpeech?.()]) {
    try {
      stop?.();
    } catch {
      // Whoever can't be stopped isn't speaking
    }
  }
}
