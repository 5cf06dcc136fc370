/*
 * Holds the pure operations on a draft: each takes a draft and answers with a new one, or with the
 * same one when nothing may change. Changes to the layout go through edited, which normalises the
 * result, marks it as the user's own and remembers it in own. Choosing a preset replaces the
 * layout but leaves own untouched, which is the way back. Moves are worked out on the visible keys
 * and then fitted into the full order by reorder.
 */
import { groups } from '../layout/groups';
import { isDividerKey, mostDividers, normalize, normalizeDivider, preset } from '../layout/model';
import type { EditorLayoutDivider, EditorLayoutPreset, EditorLayoutRecord } from '../services';

/** What the settings do to a layout before it is saved. */

export interface Draft {
  readonly layout: EditorLayoutRecord;
  /** The user's own layout, for when he comes back to it from a preset. */
  readonly own: EditorLayoutRecord | null;
  /** The card whose controls are shown. */
  readonly selected: string;
}

export const visibleKeys = ({ order, hidden }: EditorLayoutRecord): string[] =>
  order.filter((key) => !hidden.includes(key));

/**
 * False for dividers and unknown keys as well, since neither is found among the groups.
 */
export const mayBeHidden = (key: string): boolean => groups.some((group) => group.key === key && !group.locked);

function edited(draft: Draft, changes: Partial<EditorLayoutRecord>): Draft {
  const layout = normalize({ ...draft.layout, ...changes, enabled: true, preset: 'own' });
  // Layout and own are the same object here, so the latest edit is what 'own' later restores.
  return { ...draft, layout, own: layout };
}

/** A layout without a preset is the user's own. */
export function beginDraft(layout: EditorLayoutRecord, own: EditorLayoutRecord | null, selected: string): Draft {
  const draft: Draft = { layout, own, selected };
  // Editing with no changes normalises the stored layout and records it as own.
  return layout.enabled && (layout.preset ?? 'own') === 'own' ? edited(draft, {}) : draft;
}

export function choosePreset(draft: Draft, name: EditorLayoutPreset): Draft {
  // With no own layout yet, the present layout becomes the starting point for one.
  if (name === 'own') return edited(draft, draft.own ?? {});
  return { ...draft, layout: preset(name) };
}

export function isChosen({ layout }: Draft, name: EditorLayoutPreset): boolean {
  // An own layout never counts as a preset, even when its content happens to equal one.
  if (name === 'own' || layout.preset === 'own') return name === layout.preset;
  const wanted = preset(name);
  return (
    layout.previewCurrency === wanted.previewCurrency &&
    layout.enabled === wanted.enabled &&
    layout.order.join() === wanted.order.join() &&
    [...layout.hidden].sort().join() === [...wanted.hidden].sort().join() &&
    layout.order.every((key) => layout.widths[key] === wanted.widths[key])
  );
}

export function hide(draft: Draft, key: string): Draft {
  if (!mayBeHidden(key) || draft.layout.hidden.includes(key)) return draft;
  const { order } = draft.layout;
  const next = edited(draft, { hidden: [...draft.layout.hidden, key] });
  const visible = visibleKeys(next.layout);
  const place = order.indexOf(key);
  // Takes the nearest visible card after the hidden one, and if there is none, the nearest before
  // it.
  const selected =
    visible.find((each) => order.indexOf(each) > place) ?? visible.findLast((each) => order.indexOf(each) < place);
  return { ...next, selected: selected ?? key };
}

export function show(draft: Draft, key: string): Draft {
  return { ...edited(draft, { hidden: draft.layout.hidden.filter((each) => each !== key) }), selected: key };
}

/** The visible keys in their new order; hidden ones keep their places among them. */
export function reorder(draft: Draft, keys: readonly string[]): Draft {
  const moved = new Set(keys);
  const next = [...keys];
  // Only the places of moved keys are refilled, in turn. With the order a, b, c, where b is
  // hidden, and the keys c, a, the result is c, b, a.
  return edited(draft, { order: draft.layout.order.map((key) => (moved.has(key) ? (next.shift() ?? key) : key)) });
}

/** Changes places with the neighbour that can be seen. */
export function step(draft: Draft, by: -1 | 1): Draft {
  const keys = visibleKeys(draft.layout);
  const place = keys.indexOf(draft.selected);
  const neighbour = keys[place + by];
  // Covers a hidden selection as well as a step past either end; at place 0 a step of -1 reads
  // index -1, which is undefined.
  if (place < 0 || !neighbour) return draft;
  keys[place + by] = draft.selected;
  keys[place] = neighbour;
  return reorder(draft, keys);
}

export const dividerCount = ({ dividers = {} }: EditorLayoutRecord): number => Object.keys(dividers).length;

/** Below the selected card. */
export function addDivider(draft: Draft): Draft {
  const { order, dividers = {} } = draft.layout;
  if (dividerCount(draft.layout) >= mostDividers) return draft;
  let number = 1;
  // Finds the lowest free number: with 1, 2 and 4 taken it stops at 3.
  while (dividers[`divider-${number}`]) number += 1;
  const key = `divider-${number}`;
  // If the selected key is not in the order, indexOf gives -1 and the divider goes to the very
  // start.
  const changes = {
    order: order.toSpliced(order.indexOf(draft.selected) + 1, 0, key),
    dividers: { ...dividers, [key]: normalizeDivider() },
  };
  return { ...edited(draft, changes), selected: key };
}

export function changeDivider(draft: Draft, changes: Partial<Record<keyof EditorLayoutDivider, string>>): Draft {
  const { dividers = {} } = draft.layout;
  const divider = dividers[draft.selected];
  if (!divider) return draft;
  // The changes are spread over the old values, so fields that were not touched stay as they are.
  return edited(draft, { dividers: { ...dividers, [draft.selected]: normalizeDivider({ ...divider, ...changes }) } });
}

export function removeDivider(draft: Draft, key: string): Draft {
  if (!isDividerKey(key)) return draft;
  // Only the order is edited; normalize is relied on to drop the divider's entry, without which
  // its number would stay taken. The selection may still name the removed key, and the dialog then
  // picks a visible card.
  return edited(draft, { order: draft.layout.order.filter((each) => each !== key) });
}
