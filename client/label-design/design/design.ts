import type { LabelLayout, LabelObject, LabelTemplate } from '../../../contract/label-layout';
import { History } from './history';

/** The layout that is being drawn, and which of its objects is chosen. */
export interface Design {
  template: LabelTemplate;
  history: History<LabelLayout>;
  /** Empty: the label itself. */
  chosenId: string;
  /** What stored templates had when the designer was opened. */
  saved: LabelLayout;
  /** Why the last thing didn't work; until something else is changed. */
  message: string;
}

let present: Design | null = null;
const views: ((design: Design) => void)[] = [];

export const openDesign = (): Design | null => present;

/** Called after every change, and after another object was chosen. */
export function followDesign(view: (design: Design) => void): void {
  views.push(view);
}

function showDesign(): void {
  if (present) for (const view of views) view(present);
}

export function beginDesign(template: LabelTemplate, layout: LabelLayout): void {
  present = { template, history: new History(layout), chosenId: '', saved: layout, message: '' };
  showDesign();
}

export function endDesign(): void {
  present = null;
}

export const isChanged = ({ history, saved }: Design): boolean =>
  history.present !== saved && JSON.stringify(history.present) !== JSON.stringify(saved);

/** Null: the label itself. */
export const chosenObject = ({ history, chosenId }: Design): LabelObject | null =>
  history.present.objects.find(({ id }) => id === chosenId) ?? null;

export function choose(id: string): void {
  if (!present || present.chosenId === id) return;
  present.chosenId = id;
  showDesign();
}

/** Changes with the same `step` are undone together. */
export function changeLayout(layout: LabelLayout, step?: string): void {
  present?.history.change(layout, step);
  tellDesigner('');
}

export function tellDesigner(message: string): void {
  if (present) present.message = message;
  showDesign();
}

export function changeObject(object: LabelObject, step?: string): void {
  if (!present) return;
  const layout = present.history.present;
  const objects = layout.objects.map((other) => (other.id === object.id ? object : other));
  changeLayout({ ...layout, objects }, step);
}

export function undo(): void {
  present?.history.undo();
  showDesign();
}

export function redo(): void {
  present?.history.redo();
  showDesign();
}
