/*
 * Runs the real card in a page with a fake clock: dismissed, interrupted, with less motion and
 * without WebGL. The markup is set up once, each test begins with the card opened, and
 * expectAsBefore states what has to hold once it is closed. The tests share one dialog, so each
 * must leave it closed for the next.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { element, pretendHidden } from '../page-under-test';
import { startBrandParticles } from './particles';
import { startBrandStory } from './story';
import markup from './story.html?raw';
import './story.css';

const dialog = (): HTMLDialogElement => element('#brandStoryDialog');
const dust = (): HTMLCanvasElement => element('.brand-story-dust');
const reducedMotion = (matches: boolean): unknown =>
  vi.spyOn(window, 'matchMedia').mockReturnValue(Object.assign(new EventTarget(), { matches }) as MediaQueryList);

function painted(): HTMLCanvasElement {
  const picture = document.createElement('canvas');
  // Large enough for the part the card shows: 39 + 764 = 803 of 841 across, and 459 + 927 = 1386
  // down.
  picture.width = 841;
  picture.height = 1386;
  const context = picture.getContext('2d');
  if (context) context.fillStyle = '#b84c58';
  context?.fillRect(0, 0, 841, 1386);
  return picture;
}

beforeAll(async () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<button id="brandStoryButton"></button>${markup.replace('/brand-story-approved.png', painted().toDataURL())}`;
  element('img').removeAttribute('loading');
  // Until the image is loaded the dissolve would be skipped and the card would close plainly.
  await element<HTMLImageElement>('img').decode();
  startBrandParticles();
  startBrandStory();
});
beforeEach(() => {
  vi.restoreAllMocks();
  element('#brandStoryButton').click();
  expect(dialog().open).toBe(true);
});

const expectAsBefore = (): void => {
  expect(dialog().open).toBe(false);
  expect(dialog().ariaBusy).toBeNull();
  expect([dust().hidden, dust().width, dust().height]).toEqual([true, 1, 1]);
  expect(element('.brand-story-image').style.opacity).toBe('');
  expect(element<HTMLButtonElement>('#confirmBrandStory').disabled).toBe(false);
  expect(document.querySelector('head style:last-of-type')?.textContent).not.toContain('#brandStoryDialog');
  // The safety timer must be gone too.
  expect(vi.getTimerCount()).toBe(0);
};

// Before the long drawing below: a machine without a GPU still works on that when the next test begins.
test.each([
  [
    'the drawing fails',
    () => {
      dust().getContext('webgl')?.getExtension('WEBGL_lose_context')?.loseContext();
      // Past the 3750 ms of the safety timer, so the card is closed even if no frame notices the
      // loss.
      vi.advanceTimersByTime(4000);
    },
  ],
  ['the page is hidden', () => [pretendHidden(true), pretendHidden(false)]],
  ['the user presses Escape', () => dialog().close()],
])('the card closes at once and is whole the next time when %s', async (_, interrupt) => {
  element('#confirmBrandStory').click();
  vi.advanceTimersByTime(50);
  interrupt();
  // The close event, and with it undo, comes later than the call to close.
  await vi.waitFor(expectAsBefore);
});

test('dismissed, the picture drifts away for three seconds and the card closes by itself', () => {
  element('#confirmBrandStory').click();
  // During a run a second press neither closes the card nor starts again.
  element('#closeBrandStory').click();
  expect([dialog().open, dialog().ariaBusy, dust().hidden]).toEqual([true, 'true', false]);
  expect(Number(dust().dataset.particles)).toBeGreaterThan(10_000);
  vi.advanceTimersByTime(2900);
  expect(dialog().open).toBe(true);
  // At 3020 ms the frame loop has ended the run, well before the safety timer would.
  vi.advanceTimersByTime(120);
  expectAsBefore();
});

test('with less motion the card just closes', () => {
  reducedMotion(true);
  element('#confirmBrandStory').click();
  // Checked at once: the button's own handler closes the card within the click.
  expectAsBefore();
});

test('without a GPU a plain canvas shows the same picture', () => {
  const getContext = HTMLCanvasElement.prototype.getContext;
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (
    this: HTMLCanvasElement,
    kind: string,
  ) {
    return kind === 'webgl' ? null : getContext.call(this, kind);
  } as typeof getContext);
  const texture = document.createElement('canvas');
  texture.width = 60;
  texture.height = 40;
  texture.getContext('2d')?.drawImage(painted(), 0, 0);
  const renderer = window.VarnoBrandParticles?.create(document.createElement('canvas'), texture, 60, 40, 10);
  expect([renderer?.mode, renderer?.canvas.width]).toEqual(['2d', 80]);
  renderer?.render(0);
  // The margin shifts the picture by 10, and at time 0 no particle has moved, so the pixels must
  // match exactly.
  const drawn = renderer?.canvas.getContext('2d')?.getImageData(10, 10, 60, 40).data;
  expect(drawn).toEqual(texture.getContext('2d')?.getImageData(0, 0, 60, 40).data);
  dialog().close();
});
