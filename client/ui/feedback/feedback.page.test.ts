/*
 * Runs the feedback feature in a real browser page that pretends to be the phone app. The feature
 * is started once for the whole file, so the tests share its listeners, settings and page;
 * beforeEach resets the settings and the recorded calls. Two mocks tell who made a sound:
 * playTapSound stands for the app, play for the page's own audio. Clicks made by userEvent count
 * as taps, those made by click() don't.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, nextFrame, pretendHost } from '../page-under-test';
import { startInteractionFeedback } from './feedback';
import markup from './feedback.html?raw';
import { changeSettings } from './settings';
import '../look/tokens.css';
import '../look/components.css';
import './feedback.css';

const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
/**
 * The app knows just sound 2, which is 'bamboo'. For others it returns false, and the page has to
 * play them.
 */
const playTapSound = vi.fn((_volume: number, sound: number) => sound === 2);
/**
 * Undefined isn't a refusal: in the first test both taps vibrate. Only the last test returns
 * false.
 */
const vibrate = vi.fn((): unknown => undefined);
const storedSettings = (): unknown => JSON.parse(localStorage.getItem('lumatraInteractionFeedbackV1') ?? '{}');
/**
 * Setting value from code fires no event, so the input event that a drag would cause is sent by
 * hand.
 */
const slideTo = (id: string, value: number): void => {
  element<HTMLInputElement>(id).value = String(value);
  element(id).dispatchEvent(new Event('input', { bubbles: true }));
};

beforeAll(() => {
  // The host and its bridge must be in place before the start, because startPressMotion attaches
  // nothing outside the app.
  pretendHost('VarnoAndroid/1.0');
  window.VarnoAndroid = { playTapSound, vibrate };
  document.body.innerHTML = `${markup}<main>
    <button id="plain">保存</button><button id="own" data-dedicated-operation-sound>删除</button>
    <button id="resting" aria-disabled="true">等待</button>
    <div class="segments"><button id="day" aria-pressed="true">日</button><button id="month" aria-pressed="false">月</button></div>
    </main>`;
  // What lies in a closed details element isn't rendered, and a user's click couldn't reach it.
  element<HTMLDetailsElement>('details').open = true;
  startInteractionFeedback();
});
beforeEach(() => {
  changeSettings({ soundEnabled: true, soundVolume: 50, soundChoice: 'bamboo', hapticEnabled: true });
  // Forgets the recorded calls but keeps what the mocks return.
  vi.clearAllMocks();
});

test('a tap sounds and vibrates; what has a sound of its own only vibrates, what rests does neither', async () => {
  await userEvent.click(element('#plain'));
  expect(playTapSound).toHaveBeenCalledWith(50, 2);
  expect(vibrate).toHaveBeenCalledWith(50);
  await userEvent.click(element('#own'));
  await userEvent.click(element('#resting'), { force: true });
  // A click made by the program isn't trusted, so answerTap ignores it.
  element('#plain').click();
  // One sound, from the plain button; two vibrations, from the plain button and the one with its
  // own sound.
  expect(playTapSound).toHaveBeenCalledTimes(1);
  expect(vibrate).toHaveBeenCalledTimes(2);
});

test('the page plays what the app does not, and nothing at volume 0', () => {
  const feedback = window.lumatraInteractionFeedback;
  expect(feedback?.playTapSound(80, 'bamboo')).toBe(true);
  expect(play).not.toHaveBeenCalled();
  expect(feedback?.playTapSound(100, 'bell')).toBe(true);
  expect(feedback?.playTapSound(0.2, 'kalimba')).toBe(true);
  // The app was asked for 'bamboo' and 'bell' but not for 'kalimba', which went straight to the
  // page.
  expect(playTapSound.mock.calls.map(([, sound]) => sound)).toEqual([2, 3]);
  // The contexts are the audio elements on which play was called, so their volumes show what the
  // page really used.
  const volumes = play.mock.contexts.map((player) => player instanceof HTMLMediaElement && player.volume.toFixed(2));
  expect(volumes).toEqual(['0.50', '0.04']);
  expect(feedback?.playTapSound(0)).toBe(false);
  expect(play).toHaveBeenCalledTimes(2);
});

test('a dragged range stores every value and is heard now and then', () => {
  // Only performance is faked, the clock that the preview pause reads.
  vi.useFakeTimers({ toFake: ['performance'], now: 10_000 });
  for (const volume of [10, 20, 30]) {
    slideTo('#buttonSoundVolume', volume);
    vi.advanceTimersByTime(40);
  }
  // The inputs came at 0, 40 and 80 ms, all within 90 ms of the first, so one was heard.
  expect(playTapSound).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(10);
  // Now 130 ms have passed since the first sound, so this value is heard again.
  slideTo('#buttonSoundVolume', 35);
  expect(playTapSound).toHaveBeenLastCalledWith(35, 2);
  vi.useRealTimers();
  expect(storedSettings()).toMatchObject({ soundVolume: 35 });
  expect(element('#buttonSoundVolumeValue').textContent).toBe('35');
  expect(element('#buttonSoundVolume').style.getPropertyValue('--range-progress')).toBe('35%');
});

test('a sound is tried and chosen in the list, each heard once', async () => {
  await userEvent.click(element('#buttonSoundChoice'));
  expect(play).not.toHaveBeenCalled();
  await userEvent.click(element('[data-sound-preview="marimba"]'));
  expect(element<HTMLDialogElement>('#buttonSoundDialog').open).toBe(true);
  await userEvent.click(element('[data-sound-select="duotone"]'));
  // One play for the preview and one for the choice. Without its own-sound mark the choosing
  // button would add a third: answerTap runs later, at the document, when 'duotone' is already
  // set.
  expect(play).toHaveBeenCalledTimes(2);
  expect(element<HTMLDialogElement>('#buttonSoundDialog').open).toBe(false);
  expect(element('#buttonSoundChoiceValue').textContent).toBe('电子双音');
  expect(storedSettings()).toMatchObject({ soundChoice: 'duotone' });
});

test('a pressed control gives way, and a finger that moves on lets it go', () => {
  const key = element('#plain');
  const touch = (type: string, clientX: number): boolean =>
    key.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, pointerId: 3, clientX }));
  // An inline scale of the control's own, to show that a press covers it and then gives it back.
  key.style.setProperty('scale', '1.2');
  touch('pointerdown', 0);
  expect(key.style.getPropertyPriority('scale')).toBe('important');
  // Exactly 10 px is still within the limit; the next move, to 11, lets go.
  touch('pointermove', 10);
  expect(key.style.scale).toBe('0.97');
  touch('pointermove', 11);
  expect(key.getAttribute('style')).toBe('scale: 1.2;');
  // Restoring the scale may start a CSS transition, so just animations made by animate() count.
  // Moving away must not start the spring.
  expect(key.getAnimations().filter((animation) => !(animation instanceof CSSTransition))).toHaveLength(0);
  key.removeAttribute('style');
  touch('pointerdown', 0);
  // Lifted on the same control after 4 px, this counts as a completed press and springs back.
  touch('pointerup', 4);
  expect(key.hasAttribute('style')).toBe(false);
  expect(key.getAnimations().some((animation) => !(animation instanceof CSSTransition))).toBe(true);
});

test('the ground of a chosen button slides to the next one and leaves no trace', async () => {
  // Slow enough to look at.
  document.documentElement.style.setProperty('--switch-motion-duration', '60s');
  const group = element('.segments');
  const before = group.outerHTML;
  // Does what a page's own code would do: it marks the clicked button as pressed and the others as
  // not.
  const press = ({ currentTarget }: Event): void => {
    for (const button of group.querySelectorAll('button')) button.ariaPressed = String(button === currentTarget);
  };
  for (const button of group.querySelectorAll('button')) button.addEventListener('click', press);
  element('#month').click();
  await vi.waitFor(() => expect(group.querySelector('.switch-motion-highlight')).not.toBeNull());
  // Turns back while the first slide is still running; the old highlight must not stay beside the
  // new one.
  element('#day').click();
  await nextFrame();
  expect(group.querySelectorAll('.switch-motion-highlight')).toHaveLength(1);
  // Ends the 60 s slides at once, so that the clean-up can be seen.
  for (const animation of group.getAnimations({ subtree: true })) animation.finish();
  // Day is pressed again, so the markup must equal the first one, apart from class attributes left
  // empty.
  await vi.waitFor(() => expect(group.outerHTML.replaceAll(' class=""', '')).toBe(before));
});

test('text can be marked where one can write', () => {
  // dispatchEvent returns false when a listener prevented the event, so false means that marking
  // was refused.
  const mark = (target: Element): boolean =>
    target.dispatchEvent(new Event('selectstart', { bubbles: true, cancelable: true }));
  element('main').insertAdjacentHTML('beforeend', '<input id="name"><input id="fixed" readonly><input type="range">');
  expect([mark(element('#plain')), mark(element('#name')), mark(element('#fixed'))]).toEqual([false, true, false]);
});

test('a device that can not vibrate is not asked again', async () => {
  // Refuses once. The second tap must not reach the app at all, though the mock would accept it.
  vibrate.mockReturnValueOnce(false);
  await userEvent.click(element('#plain'));
  await userEvent.click(element('#plain'));
  expect(vibrate).toHaveBeenCalledTimes(1);
  expect(storedSettings()).toMatchObject({ hapticEnabled: false });
  expect(element<HTMLInputElement>('#hapticFeedbackEnabled').disabled).toBe(true);
  expect(element('#hapticFeedbackStatus').classList.contains('unsupported')).toBe(true);
  expect(window.lumatraInteractionFeedback?.hapticSupported()).toBe(false);
});
