/*
 * Turns a touch that moves across a field into a toggle of that field's skip key. A press records
 * a candidate, movement decides whether it is a swipe and draws its trail, and the release checks
 * the distance and stores the change. At most one swipe is held at a time; a cancelled pointer or
 * a closed dialog drops it. After a successful toggle a short quiet period lets the click handler
 * swallow the click that follows.
 */
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { refreshSkipBadges } from './skip-badges';
import { isWholeSwipe, type Point, swipeBegins } from './skip-rules';
import { type Field, fieldAt, isSkippingActive, skipKeyOf, toggleSkipped } from './skipped-fields';

/**
 * Follows the finger across a field. The style sheet leaves sideways movements of fields to the page, so nothing here has
 * to hold the browser up: when it scrolls, it takes the finger away.
 */

const quietMs = 400;

interface Swipe {
  pointer: number;
  field: Field;
  /**
   * Taken at the press and compared at the release, so a field whose key changed in between is
   * left alone.
   */
  key: string;
  start: Point;
  points: Point[];
  /**
   * Null until the movement is recognised, so it also tells whether the swipe has begun.
   */
  trail: SVGSVGElement | null;
}

let swipe: Swipe | null = null;
let quiet: { field: Field; until: number } | null = null;

const pointOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY });

function cancel(): void {
  swipe?.trail?.remove();
  swipe = null;
}

function begin(event: PointerEvent): void {
  cancel();
  // A new press ends the quiet period, so that its own click gets through.
  quiet = null;
  if (event.pointerType !== 'touch' || !event.isPrimary || !isSkippingActive()) return;
  const field = fieldAt(event.target);
  const key = field && skipKeyOf(field);
  if (!field || !key) return;
  const start = pointOf(event);
  swipe = { pointer: event.pointerId, field, key, start, points: [start], trail: null };
}

function newTrail(): SVGSVGElement {
  const trail = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  trail.classList.add('pos-editor-skip-trail');
  trail.ariaHidden = 'true';
  trail.append(document.createElementNS('http://www.w3.org/2000/svg', 'polyline'));
  editorDialog()?.append(trail);
  return trail;
}

function follow(event: PointerEvent): void {
  // Without a swipe the right side is undefined, which no pointer id equals, so this is the null
  // check too.
  if (event.pointerId !== swipe?.pointer) return;
  const point = pointOf(event);
  if (!swipe.trail) {
    const begins = swipeBegins(swipe.start, point);
    // After this the later moves of the same touch are ignored until the next press.
    if (begins === 'no') cancel();
    if (begins !== 'yes') return;
    swipe.trail = newTrail();
  }
  swipe.points.push(point);
  const points = swipe.points.map(({ x, y }) => `${x},${y}`).join(' ');
  swipe.trail.firstElementChild?.setAttribute('points', points);
}

function end(event: PointerEvent): void {
  if (event.pointerId !== swipe?.pointer) return;
  // Read out first, because cancel sets swipe to null.
  const { trail, field, key, start } = swipe;
  cancel();
  // The field may have been disabled or made readonly during the swipe; fieldAt then no longer
  // answers with it.
  const isSame = isSkippingActive() && fieldAt(field) === field && skipKeyOf(field) === key;
  // The toggle stands last because it writes to storage; the earlier conditions must all hold
  // first.
  if (!trail || !isSame || !isWholeSwipe(start, pointOf(event)) || !toggleSkipped(key)) return;
  quiet = { field, until: performance.now() + quietMs };
  refreshSkipBadges();
}

/** The swipe's own click must not put the cursor into the field that was just struck out. */
function swallow(event: MouseEvent): void {
  const struck = quiet;
  // Used up by the first click, whether or not that click is swallowed.
  quiet = null;
  if (!struck || performance.now() > struck.until || fieldAt(event.target) !== struck.field) return;
  event.preventDefault();
  event.stopPropagation();
}

export function startSkipSwipes(): void {
  const form = editorForm();
  form?.classList.add('fields-can-be-skipped');
  form?.addEventListener('pointerdown', begin, true);
  form?.addEventListener('click', swallow, true);
  // Listening on the document keeps the swipe going when the finger leaves the form.
  document.addEventListener('pointermove', follow, { capture: true, passive: true });
  document.addEventListener('pointerup', end, true);
  document.addEventListener('pointercancel', cancel, true);
  editorDialog()?.addEventListener('close', cancel);
}
