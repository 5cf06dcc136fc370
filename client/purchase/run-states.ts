/*
 * Turns the status of a run or a schedule into a word, a look and an icon, from one table for both
 * kinds.
 */
import type { CrawlerSchedule, ResultRun } from '../../contract/purchase';
import { html, type Markup, rawHtml } from '../core/dom';
import { type IconName, icon } from '../ui/look/icons';

type State = ResultRun['status'] | CrawlerSchedule['status'];

/**
 * The record has to be complete: a status added to either type doesn't compile until it has an
 * entry.
 */
const states: Record<State, readonly [word: string, look: string, sign: IconName]> = {
  pending: ['已预约', 'plain', 'history'],
  queued: ['排队中', 'wait', 'history'],
  running: ['采集中', 'wait', 'refresh'],
  completed: ['已完成', 'ok', 'check'],
  partial: ['部分完成', 'wait', 'warn'],
  failed: ['失败', 'bad', 'close'],
  needs_attention: ['需要处理', 'bad', 'warn'],
  missed: ['已错过', 'bad', 'warn'],
};

/** How far a reading of prices has come, or what has become of it. */
export function stateTag(state: State): Markup {
  // A status outside the table, say "paused", becomes a plain tag with that very word and the info
  // icon.
  const [word, look, sign] = states[state] ?? [state, 'plain', 'info'];
  return html`<span class="state ${look}" data-state="${state}">${rawHtml(icon(sign, 'small'))}${word}</span>`;
}

export const stateWord = (state: State): string => states[state]?.[0] ?? state;

/** It will go on by itself. */
export const isUnderWay = ({ status }: { status: string }): boolean => status === 'queued' || status === 'running';
