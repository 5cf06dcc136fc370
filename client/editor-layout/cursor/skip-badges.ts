/*
 * Keeps a badge element next to the form fields whose stored key is marked as skipped. Mutations,
 * focus changes and resizes all end in refreshSkipBadges, which gathers them into one drawing per
 * animation frame. The drawing compares the wanted fields with the badges map, removes the stale
 * badges and positions the rest, so the map must stay in step with the page.
 */
import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { type Field, isSkippingActive, skipKeyOf, skippableFields, skippedKeys } from './skipped-fields';

/** A small sign on each field that Enter passes over. */

const anchorClass = 'pos-editor-skip-anchor';
const leastSize = 10;

const badges = new Map<Field, HTMLElement>();
let frame = 0;

function markedFields(form: HTMLFormElement): Field[] {
  if (!isEditorOpen() || !isSkippingActive()) return [];
  const keys = skippedKeys();
  if (keys.size === 0) return [];
  return skippableFields(form).filter((field) => {
    // A field that is not rendered measures 0 by 0 and so falls under the least size.
    const { width, height } = field.getBoundingClientRect();
    const isReached = field.id === 'posProductStatusTrigger' || field.getAttribute('tabindex') !== '-1';
    return isReached && Math.min(width, height) >= leastSize && keys.has(skipKeyOf(field));
  });
}

function newBadge(parent: HTMLElement): HTMLElement {
  const badge = document.createElement('span');
  badge.className = 'pos-editor-skip-badge';
  badge.textContent = '跳过';
  badge.ariaHidden = 'true';
  parent.classList.add(anchorClass);
  parent.append(badge);
  return badge;
}

function show(field: Field): void {
  const parent = field.parentElement;
  if (!parent) return;
  const badge = badges.get(field) ?? newBadge(parent);
  badges.set(field, badge);
  const [box, around] = [field.getBoundingClientRect(), parent.getBoundingClientRect()];
  // Turns viewport coordinates into an offset inside the parent's padding box. With the field's
  // right edge at 300, the parent's left edge at 100, a 1px border and no scrolling, left is
  // 192px.
  badge.style.left = `${box.right - around.left - parent.clientLeft + parent.scrollLeft - 7}px`;
  badge.style.top = `${box.top - around.top - parent.clientTop + parent.scrollTop + 1}px`;
}

function remove(field: Field): void {
  const badge = badges.get(field);
  const parent = badge?.parentElement;
  badge?.remove();
  badges.delete(field);
  // Several fields may share one parent, so the class goes only with the last badge.
  if (!parent?.querySelector(':scope > .pos-editor-skip-badge')) parent?.classList.remove(anchorClass);
}

function draw(): void {
  const form = editorForm();
  if (!form) return;
  const marked = new Set(markedFields(form));
  for (const field of badges.keys()) if (!marked.has(field)) remove(field);
  marked.forEach(show);
}

export function refreshSkipBadges(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(draw);
}

export function startSkipBadges(): void {
  const [form, dialog] = [editorForm(), editorDialog()];
  if (!form || !dialog) return;
  // Adding a badge is itself a childList change and causes one more drawing. That one finds the
  // badge in the map and adds nothing, and style is not among the watched attributes, so it
  // settles.
  const changes = { childList: true, subtree: true, attributeFilter: ['disabled', 'readonly', 'hidden', 'data-mode'] };
  new MutationObserver(refreshSkipBadges).observe(form, changes);
  new MutationObserver(refreshSkipBadges).observe(dialog, { attributeFilter: ['open'] });
  form.addEventListener('focusin', refreshSkipBadges);
  window.addEventListener('resize', refreshSkipBadges);
  visualViewport?.addEventListener('resize', refreshSkipBadges);
}
