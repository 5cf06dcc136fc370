/*
 * Turns a press on one of the card's buttons into a three-second dissolve and closes the dialog at
 * its end. startBrandStoryDissolve binds the listeners once; closeByDissolving paints the card
 * into a texture, gets a renderer and a backdrop rule, and hands both to begin, whose frame loop
 * draws until finish. The one run under way lives in `running`, and undo, which clears it,
 * restores the card after success, failure or dismissal alike.
 */
import { $ } from '../../core/dom';
import { takeEvent } from '../../core/taken-event';
import { followMotion, fullMotionAllowed } from '../motion/preference';
import type { ParticleRenderer } from '../services';
import { clampedStep } from './plan';

/**
 * The backdrop is fully clear at 2800 ms, the last particles are drawn at 3000, and the timer
 * steps in at 3750 only if the frames haven't ended the run. Keep the three in this order.
 */
const dissolveMs = 3000;
const daylightMs = 2800;
const safetyMs = 3750;
/**
 * Room in CSS pixels on each side of the picture for dust that leaves it.
 */
const margin = 176;
/** The part of the picture that the card shows, and its round corners as a share of its width. */
const shown = { x: 39, y: 459, width: 764, height: 927 };
const cornerShare = 0.0524;
/**
 * The backdrop at its full strength; dimPage multiplies both by what is left, so a share of 0.5
 * gives an opacity of 0.24 and a blur of 1.5px.
 */
const scrim = { opacity: 0.48, blur: 3 };

interface Card {
  dialog: HTMLDialogElement;
  buttons: HTMLButtonElement[];
  box: HTMLElement;
  artwork: HTMLImageElement;
}

/**
 * Filled step by step, so undo can clear up a run that stopped at any point; what is not there yet
 * is skipped.
 */
interface Dissolve {
  renderer?: ParticleRenderer;
  /** Holds the one rule of the backdrop. */
  style?: HTMLStyleElement;
  frame: number;
  timer?: ReturnType<typeof setTimeout>;
}

let running: Dissolve | null = null;

/** Asked for each time: the renderer may have put another one in its place. */
const dustOf = (dialog: HTMLDialogElement): HTMLCanvasElement | null => dialog.querySelector('.brand-story-dust');

function findCard(): Card | null {
  const dialog = $<HTMLDialogElement>('#brandStoryDialog');
  const confirm = $<HTMLButtonElement>('#confirmBrandStory');
  const close = $<HTMLButtonElement>('#closeBrandStory');
  const box = dialog?.querySelector<HTMLElement>('.brand-story-image');
  const artwork = box?.querySelector('img');
  if (!dialog || !confirm || !box || !artwork || !dustOf(dialog)) return null;
  return { dialog, buttons: close ? [confirm, close] : [confirm], box, artwork };
}

/** What the card shows now, as large as it is on the screen. */
function paintedCard({ artwork }: Card, width: number, height: number): HTMLCanvasElement {
  const texture = document.createElement('canvas');
  texture.width = Math.round(width);
  texture.height = Math.round(height);
  const picture = texture.getContext('2d');
  if (!picture) throw new Error('No canvas for the card');
  roundedRectangle(picture, texture.width, texture.height, cornerShare * width);
  // Clipping must come before the drawing, or the corners would turn to dust as well.
  picture.clip();
  picture.drawImage(artwork, shown.x, shown.y, shown.width, shown.height, 0, 0, texture.width, texture.height);
  return texture;
}

function roundedRectangle(picture: CanvasRenderingContext2D, width: number, height: number, radius: number): void {
  picture.beginPath();
  if (picture.roundRect) {
    picture.roundRect(0, 0, width, height, radius);
    return;
  }
  picture.moveTo(radius, 0);
  picture.arcTo(width, 0, width, height, radius);
  picture.arcTo(width, height, 0, height, radius);
  picture.arcTo(0, height, 0, 0, radius);
  picture.arcTo(0, 0, width, 0, radius);
  picture.closePath();
}

/** The buttons close the card; where it may dissolve first, they wait for that. */
function closeByDissolving(card: Card, event: MouseEvent): void {
  const { target } = event;
  if (!(target instanceof Element) || !card.buttons.some((button) => button.contains(target))) return;
  if (running) {
    takeEvent(event);
    return;
  }
  const { artwork, box } = card;
  // Returning here without taking the event leaves the closing to the button's own handler. A
  // picture that failed to load is complete too, but has no natural width.
  if (!fullMotionAllowed() || !artwork.complete || !artwork.naturalWidth) return;
  const { width, height } = box.getBoundingClientRect();
  if (!width || !height) return;

  const dissolve: Dissolve = { frame: 0 };
  // Set before anything is prepared, because undo does nothing while `running` is null.
  running = dissolve;
  let isCommitted = false;
  try {
    const renderer = prepareDust(card, dissolve, width, height);
    const backdrop = addBackdropRule(card, dissolve);
    if (!renderer || !backdrop) {
      undo(card);
      return;
    }
    takeEvent(event);
    isCommitted = true;
    begin(card, dissolve, renderer, backdrop);
  } catch {
    // Once the event is taken, the button's own handler no longer closes the card, so a failure
    // has to close it here. Before that, undo is enough and the click goes on.
    if (isCommitted) finish(card);
    else undo(card);
  }
}

function prepareDust(card: Card, dissolve: Dissolve, width: number, height: number): ParticleRenderer | undefined {
  const dust = dustOf(card.dialog);
  const texture = paintedCard(card, width, height);
  const renderer = dust && window.VarnoBrandParticles?.create(dust, texture, width, height, margin);
  if (!renderer) return undefined;
  dissolve.renderer = renderer;
  Object.assign(renderer.canvas.dataset, { particles: renderer.plan.count, renderer: renderer.mode });
  return renderer;
}

function addBackdropRule({ dialog }: Card, dissolve: Dissolve): CSSStyleDeclaration | undefined {
  const style = document.createElement('style');
  dissolve.style = style;
  // A backdrop takes no inline style, so it gets a rule of its own, which begin and dimPage then
  // rewrite.
  style.textContent = `#${dialog.id}::backdrop { animation: none }`;
  document.head.append(style);
  const rule = style.sheet?.cssRules[0];
  return rule instanceof CSSStyleRule ? rule.style : undefined;
}

function begin(card: Card, dissolve: Dissolve, renderer: ParticleRenderer, backdrop: CSSStyleDeclaration): void {
  const { dialog, buttons, box } = card;
  for (const button of buttons) button.disabled = true;
  dialog.ariaBusy = 'true';
  dialog.dataset.dissolving = '';
  // With its control points at thirds, this curve is the same as clampedStep: after 700 of 2800 ms
  // both stand at 0.15625.
  backdrop.animation = `varno-brand-daylight ${daylightMs}ms cubic-bezier(.333333, 0, .666667, 1) both`;
  // Read, the animation starts now and not with the first busy frame.
  void getComputedStyle(dialog, '::backdrop').animationName;

  const start = performance.now();
  let rendered = 0;
  // Drawn at time 0 the dust is the whole picture, so the canvas can be shown and the box made
  // transparent without a visible jump.
  renderer.render(0);
  renderer.canvas.hidden = false;
  box.style.opacity = '0';

  const draw = (now: number): void => {
    try {
      // A frame's timestamp can lie before `start`; the later of the two clocks keeps the elapsed
      // time from going negative.
      const elapsed = Math.max(now, performance.now()) - start;
      const isOver = elapsed >= dissolveMs;
      if (isOver || elapsed - rendered >= renderer.minInterval) {
        renderer.render(elapsed);
        rendered = elapsed;
      }
      dimPage(backdrop, 1 - clampedStep(elapsed / daylightMs));
      if (isOver) finish(card);
      else dissolve.frame = requestAnimationFrame(draw);
    } catch {
      finish(card);
    }
  };
  dissolve.timer = setTimeout(() => finish(card), safetyMs);
  dissolve.frame = requestAnimationFrame(draw);
}

function dimPage(backdrop: CSSStyleDeclaration, share: number): void {
  const blur = `blur(${scrim.blur * share}px)`;
  backdrop.setProperty('background-color', `rgb(43 32 24 / ${scrim.opacity * share})`);
  backdrop.setProperty('backdrop-filter', blur);
  backdrop.setProperty('-webkit-backdrop-filter', blur);
}

function finish(card: Card): void {
  if (!running) return;
  // The close event comes after this, and its undo then finds nothing running.
  if (card.dialog.open) card.dialog.close();
  undo(card);
}

/** The card as it was, ready to be opened again. */
function undo({ dialog, buttons, box }: Card): void {
  if (!running) return;
  const { frame, timer, renderer, style } = running;
  running = null;
  cancelAnimationFrame(frame);
  clearTimeout(timer);
  try {
    renderer?.dispose();
  } catch {
    // A lost GPU has nothing left to give back.
  }
  const dust = dustOf(dialog);
  if (dust) Object.assign(dust, { hidden: true, width: 1, height: 1 });
  box.style.removeProperty('opacity');
  style?.remove();
  for (const button of buttons) button.disabled = false;
  dialog.ariaBusy = null;
  delete dialog.dataset.dissolving;
}

/** Dismissed, the card's picture drifts away as dust while the page behind it brightens. */
export function startBrandStoryDissolve(): void {
  const card = findCard();
  if (!card || card.dialog.dataset.dustBound) return;
  const { dialog } = card;
  dialog.dataset.dustBound = 'true';
  // Capturing, so that it sees the click before the buttons' own handlers and can keep it from
  // them.
  dialog.addEventListener('click', (event) => closeByDissolving(card, event), true);
  dialog.addEventListener('close', () => undo(card));
  dialog.addEventListener('cancel', () => undo(card));
  const finishNow = (): void => finish(card);
  window.addEventListener('pagehide', finishNow);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) finishNow();
  });
  followMotion(() => {
    if (!fullMotionAllowed()) finishNow();
  });
}
