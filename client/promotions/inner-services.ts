import type { PromotionDirectory, PromotionRule, PromotionType, PromotionWriteScope } from '../../contract/promotions';
import type { PhonePageElement } from './kit/phone-page';
import type { PromotionCatalogProduct } from './lists';

/** What the rooms ask of the page that lists the activities; it stands on them and can't be imported. */

/** The product for which a new activity is made. */
export type PromotionProduct = Pick<
  PromotionCatalogProduct,
  'barcode' | 'product_name' | 'specification' | 'unit' | 'retail_price'
>;

export interface PromotionEditorOptions {
  /** Without it a new activity. */
  rule?: PromotionRule | undefined;
  /** For a new activity that begins with a product. */
  product?: PromotionProduct | undefined;
  /** Over which element it opens, and which it leaves again; without it the page of activities. */
  host?: HTMLElement | undefined;
  /** Called after a save or a deletion, before the activities are read anew. */
  onSaved?: (() => unknown) | undefined;
}

/** All that `openPromotionRuleEditor` of `rule-editor/editor.ts` is given. */
export interface RuleEditorRequest {
  /** The editor is appended to it. */
  host: HTMLElement;
  type: PromotionType;
  rule: PromotionRule | undefined;
  scope: PromotionWriteScope;
  /**
   * With a text of its own for what was done, if "活动已保存。" doesn't say it; with an empty one where nothing is known
   * but that the activities may have changed.
   */
  onSaved: (message?: string) => unknown;
  returnHost: HTMLElement;
  product: PromotionProduct | undefined;
}

export interface RuleEditorElement extends PhonePageElement {
  readonly open: boolean;
  close(): void;
}

declare module '../core/services' {
  interface Services {
    /** Never fails: `promotionAccess` tells what came of it. One read for all who ask meanwhile, unless forced. */
    loadPromotionDirectory(options?: { force?: boolean }): Promise<void>;
    /** Takes over what somebody has just read, in place of reading it again. */
    adoptPromotionDirectory(directory: PromotionDirectory, scope: string): void;
    /** Opens nothing without the right to write activities, or while another editor of activities is open. */
    openPromotionEditor(type: PromotionType, options?: PromotionEditorOptions): void;
  }
}
