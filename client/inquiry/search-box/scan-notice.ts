import { $ } from '../../core/dom';

const shownMs = 2000;

let timer: ReturnType<typeof setTimeout> | undefined;

/** A scanner has read the code: a tone and a short notice say so before the product has been found. */
export function showInquiryScanRecognized(code: string): void {
  window.OutageCheckout?.scanFeedback?.play();
  const line = $('#cameraStatus');
  if (!line) return;
  const text = `已识别 ${code}`;
  line.textContent = text;
  line.classList.add('inquiry-scan-notice');
  line.classList.remove('hidden');
  clearTimeout(timer);
  timer = setTimeout(() => {
    if (line.textContent === text) line.classList.add('hidden');
    line.classList.remove('inquiry-scan-notice');
  }, shownMs);
}
