import type { PromotionContent } from '../../../contract/promotions';
import type { Id } from '../../../contract/values';
import type { KnownProducts } from './products';

/** The open editor, as those see it who fill a part of it. */
export interface EditorFrame {
  readonly editor: HTMLDialogElement;
  /** Scrolls, and holds all that can be filled in. */
  readonly fields: HTMLElement;
  readonly weekdays: HTMLElement;
  readonly actions: HTMLElement;
  readonly products: KnownProducts;
  /** Of the edited activity; undefined for a new one. */
  ruleId(): Id | undefined;
  /** For an activity that has none yet. */
  suggestName(name: string): void;
  /** Says what is wrong with the whole, or takes it back. */
  say(message: string): void;
}

/** What one kind of activity has beside name, period and days. */
export interface ActivityTerms {
  /** Throws what the user should mend. */
  read(): PromotionContent;
  /** For a new activity, once it is on screen. */
  begin?(): void;
}
