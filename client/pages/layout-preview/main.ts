/*
 * Shows the start page inside a phone frame, which is scaled to the window and fitted again at
 * each resize.
 */
import { $, esc, whenParsed } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { startDatePicker } from '../../ui/dates/picker';
import { fittingScale, phone } from './fitting';

startDatePicker();
whenParsed(() => {
  fitPhone();
  window.addEventListener('resize', fitPhone);
  void showStartPage();
});

function fitPhone(): void {
  const scale = fittingScale(window.innerWidth, window.innerHeight);
  const stage = $('#stage');
  const frame = $('.phone');
  if (!stage || !frame) return;
  // A transform doesn't change the room an element takes up, so the stage is given the scaled size
  // itself: at 0.5 that is 195 by 422 pixels.
  stage.style.width = `${phone.width * scale}px`;
  stage.style.height = `${phone.height * scale}px`;
  frame.style.transform = `scale(${scale})`;
}

async function showStartPage(): Promise<void> {
  const preview = $<HTMLIFrameElement>('#preview');
  if (!preview) return;
  try {
    const reply = await fetch('/', { credentials: 'same-origin' });
    // Handed over as text the page has no address of its own, from which it could find its files.
    preview.srcdoc = (await reply.text()).replace('<head>', "<head><base href='/'>");
  } catch (error) {
    // `srcdoc` is read as HTML, so the message is escaped first.
    preview.srcdoc = esc(`预览加载失败：${errorMessage(error)}`);
  }
}
