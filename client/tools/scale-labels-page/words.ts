/*
 * Turns the codes of the labels' contract into the words, tones and icons that the user sees.
 * States go through one table, from which both the plain word and the tag are taken, so the two
 * can't differ. Void reasons and events have tables of their own, and small helpers join parts or
 * count days.
 */
import type { ScaleLabelEventType, ScaleLabelState, ScaleVoidReason } from '../../../contract/scale-labels';
import { html, type Markup, rawHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';

const separator = ' · ';

/**
 * Empty parts go before joining, so no separator is left over: `joined('a', null, 'b')` gives "a ·
 * b".
 */
export const joined = (...parts: readonly (string | null | undefined | false)[]): string =>
  parts.filter(Boolean).join(separator);

/** A label of a product that the shop doesn't have yet. */
export const unknownProduct = '商品库里没有这个商品';

interface StateLook {
  readonly word: string;
  /**
   * Becomes a class of the tag's span.
   */
  readonly tone: string;
  readonly sign: IconName;
}

/**
 * A state added to the contract fails to compile until it has its look here.
 */
const looks: Record<ScaleLabelState, StateLook> = {
  unsold: { word: '未销售', tone: 'plain', sign: 'scale' },
  overdue: { word: '超期未销售', tone: 'bad', sign: 'warn' },
  sold: { word: '已销售', tone: 'ok', sign: 'check' },
  voided: { word: '已作废', tone: 'gone', sign: 'close' },
};

export const stateWord = (state: ScaleLabelState): string => looks[state].word;

export function stateTag(state: ScaleLabelState): Markup {
  const { word, tone, sign } = looks[state];
  return html`<span class="state ${tone}">${rawHtml(icon(sign))}${word}</span>`;
}

/** "8 天" */
export const wholeDays = (seconds: number): string => `${Math.floor(seconds / 86_400)} 天`;

export const voidReasons: Record<ScaleVoidReason, string> = {
  damaged: '包装破损或变质',
  reprinted: '标签重打了',
  wrong_weight: '重量或金额不对',
  other: '其他原因',
};

/** Reasons that the server gives in words of its own stay as they are. */
export const reasonWord = (reason: string): string => (voidReasons as Record<string, string>)[reason] ?? reason;

/**
 * `sold` and `voided` have the same words as the states, but in a table of their own: a new
 * wording has to be written in both.
 */
export const eventWords: Record<ScaleLabelEventType, string> = {
  registered: '纳入系统',
  overdue: '超过期限',
  sold: '已销售',
  voided: '已作废',
  overdue_corrected: '更正：期限内已销售',
  sale_reversed: '销售已撤销',
  sale_changed: '销售有变动',
  exception_resolved: '已核查',
};
