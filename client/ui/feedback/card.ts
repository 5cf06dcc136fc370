/*
 * Connects the settings card for tap sounds and vibration with the stored settings.
 * startFeedbackCard looks up the controls once, attaches their listeners and draws the card. From
 * then on a listener stores the new value with changeSettings first, then draws from settings and
 * lets the user hear or feel the result. The module keeps the found controls, so
 * renderFeedbackCard can also serve as a callback for vibrate.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../look/icons';
import { showRangeProgress } from '../settings/range-progress';
import { changeSettings, settings, soundChoice, soundChoices, strengthWithin, volumeWithin } from './settings';
import { playTapSound, preloadSound, soundSupported } from './sound';
import { hapticSupported, vibrate } from './vibration';

const previewPauseMs = 90;

interface Controls {
  soundSwitch: HTMLInputElement;
  choice: HTMLButtonElement;
  preview: HTMLButtonElement;
  volume: HTMLInputElement;
  hapticSwitch: HTMLInputElement;
  strength: HTMLInputElement;
}

/**
 * All or nothing: if one control is missing the result is null, and startFeedbackCard attaches no
 * listener.
 */
function findControls(): Controls | null {
  const soundSwitch = $<HTMLInputElement>('#buttonSoundEnabled');
  const choice = $<HTMLButtonElement>('#buttonSoundChoice');
  const preview = $<HTMLButtonElement>('#previewButtonSound');
  const volume = $<HTMLInputElement>('#buttonSoundVolume');
  const hapticSwitch = $<HTMLInputElement>('#hapticFeedbackEnabled');
  const strength = $<HTMLInputElement>('#hapticFeedbackStrength');
  if (!soundSwitch || !choice || !preview || !volume || !hapticSwitch || !strength) return null;
  return { soundSwitch, choice, preview, volume, hapticSwitch, strength };
}

/**
 * Null until startFeedbackCard has found the controls. A tap may call renderFeedbackCard through
 * vibrate before that, and it then does nothing.
 */
let controls: Controls | null = null;

/** Writes what is set and what this device can do into the card. */
export function renderFeedbackCard(): void {
  if (!controls) return;
  renderSound(controls);
  renderVibration(controls);
}

function renderSound({ soundSwitch, choice, preview, volume }: Controls): void {
  const supported = soundSupported();
  // Without support the switch shows off, but the stored choice stays as it was.
  soundSwitch.checked = supported && settings.soundEnabled;
  volume.value = String(settings.soundVolume);
  for (const control of [soundSwitch, choice, preview, volume]) control.disabled = !supported;
  showVolume(volume);
  $('#buttonSoundChoiceValue')?.replaceChildren(soundChoice(settings.soundChoice).name);
  showStatus('#buttonSoundStatus', supported, supported ? '' : '当前设备不支持播放按键声音');
}

function showVolume(volume: HTMLInputElement): void {
  $('#buttonSoundVolumeValue')?.replaceChildren(String(settings.soundVolume));
  showRangeProgress(volume);
}

function renderVibration({ hapticSwitch, strength }: Controls): void {
  const supported = hapticSupported();
  $('#hapticFeedbackOption')?.classList.toggle('platform-hidden', !isAndroidApp());
  hapticSwitch.checked = supported && settings.hapticEnabled;
  strength.value = String(settings.hapticStrength);
  for (const control of [hapticSwitch, strength]) control.disabled = !supported;
  showRangeProgress(strength);
  // Two texts for a device that can vibrate: one for when it is on, one for what turning it on
  // would do.
  const text = settings.hapticEnabled ? '已开启，点击界面按钮时会短促震动。' : '开启后，点击界面按钮会有短促震动。';
  showStatus('#hapticFeedbackStatus', supported, supported ? text : '这台设备不能震动，或系统已关闭震动。');
}

function showStatus(selector: string, supported: boolean, text: string): void {
  const status = $(selector);
  if (!status) return;
  status.textContent = text;
  // An empty text, as renderSound passes when sound is supported, hides the line altogether.
  status.hidden = !text;
  status.classList.toggle('unsupported', !supported);
  status.closest('.interaction-feedback-option')?.classList.toggle('is-disabled', !supported);
}

/** At most one every 90 ms, however fast a range is dragged. */
function previewing(preview: () => void): () => void {
  // Minus infinity lets the first call through, whatever the clock says.
  let last = Number.NEGATIVE_INFINITY;
  return () => {
    const now = performance.now();
    // Calls within the pause are dropped, not put off: of calls at 0, 40, 80 and 130 ms, those at
    // 0 and 130 get through. The callers therefore store the value before they ask for a preview.
    if (now - last < previewPauseMs) return;
    last = now;
    preview();
  };
}

export function startFeedbackCard(): void {
  controls = findControls();
  if (!controls) return;
  preloadSound();
  followSoundControls(controls);
  followVibrationControls(controls);
  followChoiceDialog(controls.choice);
  renderFeedbackCard();
}

function followSoundControls({ soundSwitch, preview, volume }: Controls): void {
  soundSwitch.addEventListener('change', () => {
    changeSettings({ soundEnabled: soundSwitch.checked });
    renderFeedbackCard();
    // Turning the sound on is answered with a sample; turning it off stays silent.
    if (settings.soundEnabled) playTapSound();
  });
  preview.addEventListener('click', () => playTapSound());
  const previewVolume = previewing(() => {
    // When nothing was played the card is drawn anew, which asks soundSupported again.
    if (!playTapSound()) renderFeedbackCard();
  });
  volume.addEventListener('input', () => {
    changeSettings({ soundVolume: volumeWithin(volume.value) });
    // During a drag just the number and the track are redrawn; the range's own value isn't written
    // back.
    showVolume(volume);
    previewVolume();
  });
}

function followVibrationControls({ hapticSwitch, strength }: Controls): void {
  hapticSwitch.addEventListener('change', () => {
    // Switching on tries a vibration first and stores on only if vibrate returns true. Switching
    // off doesn't reach vibrate, as the left side is already false.
    const on = hapticSwitch.checked && vibrate(undefined, renderFeedbackCard);
    changeSettings({ hapticEnabled: on });
    // Puts the switch back to off when the trial vibration was refused.
    renderFeedbackCard();
  });
  const previewStrength = previewing(() => vibrate(undefined, renderFeedbackCard));
  strength.addEventListener('input', () => {
    changeSettings({ hapticStrength: strengthWithin(strength.value) });
    showRangeProgress(strength);
    previewStrength();
  });
}

function followChoiceDialog(button: HTMLButtonElement): void {
  const dialog = $<HTMLDialogElement>('#buttonSoundDialog');
  const list = $('#buttonSoundOptions');
  if (!dialog || !list) return;
  fillChoices(list);
  button.addEventListener('click', () => {
    // The list is built once, so the mark on the current sound is renewed at each opening.
    for (const item of list.querySelectorAll<HTMLElement>('[data-sound-select]')) {
      item.ariaPressed = String(item.dataset.soundSelect === settings.soundChoice);
    }
    dialog.showModal();
    list.querySelector('[aria-pressed="true"]')?.scrollIntoView({ block: 'nearest' });
  });
  dialog.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as its target.
    if (target === dialog || (target instanceof Element && target.closest('#closeButtonSoundDialog'))) dialog.close();
  });
  list.addEventListener('click', ({ target }) => {
    const item = target instanceof Element ? target.closest<HTMLElement>('button') : null;
    // Each row has two buttons and each carries one of these two values. The preview button
    // therefore stops at the check below and leaves the dialog open.
    const { soundPreview, soundSelect } = item?.dataset ?? {};
    if (soundPreview) playTapSound(undefined, soundPreview);
    if (!soundSelect) return;
    // The choice is stored before the sample plays, since that call names no sound.
    changeSettings({ soundChoice: soundSelect });
    renderFeedbackCard();
    playTapSound();
    dialog.close();
  });
}

/**
 * Both buttons carry data-dedicated-operation-sound, which keeps answerTap from adding a tap sound
 * to the one that the list's listener plays. The id and name go through html, while the icon is
 * inserted as markup with rawHtml.
 */
function fillChoices(list: Element): void {
  const items = soundChoices.map(
    ({ id, name }) => html`<li>
      <button class="choice" type="button" data-sound-select="${id}" data-dedicated-operation-sound aria-pressed="false">
        <b>${name}</b>${rawHtml(icon('check'))}
      </button>
      <button class="key" type="button" data-sound-preview="${id}" data-dedicated-operation-sound aria-label="试听${name}">
        ${rawHtml(icon('speaker', 'small'))}试听
      </button>
    </li>`,
  );
  setHtml(list, html`${items}`);
}
