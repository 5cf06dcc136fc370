/*
 * Turns a backup status into the texts, percentage and flags of its card, without touching the
 * page or keeping anything. `stepOf` reduces the status to one of four steps, and the rest is
 * chosen by that step and a few further fields. Fields may be missing, as the reads have
 * fallbacks.
 */
import type { CompatibleBackupStatus } from '../../../contract/backup';
import { count } from '../../ui/numbers/amounts';
import type { CompatibleCopyView } from '../fresh-matches/services';

/** What is told of the copy that the server makes of an older program's database. */

const phases: Readonly<Record<string, string>> = {
  products: '商品资料',
  metadata: '分类和单位',
  transactions: '销售记录',
};

type Status = Partial<CompatibleBackupStatus>;
type Step = 'complete' | 'failed' | 'pending' | 'busy';

/**
 * Whole needs both the flag and the state `completed`. One without the other, like a missing or
 * unknown state, counts as busy unless the state is failed or pending.
 */
function stepOf({ state, complete }: Status): Step {
  if (complete && state === 'completed') return 'complete';
  return state === 'failed' || state === 'pending' ? state : 'busy';
}

const titles: Readonly<Record<Step, string>> = {
  complete: '旧收银软件的资料已备份',
  failed: '旧收银软件的资料没有备份完',
  pending: '旧收银软件的资料等待备份',
  busy: '正在备份旧收银软件的资料',
};

function completeDetail({ counts, mode, source_warning }: Status): string {
  const end = mode === 'products_only' ? '只备份商品资料' : source_warning ? '有些资料没有读到' : '资料齐全';
  return `${count(counts?.products ?? 0)} 种商品 · ${end}`;
}

/**
 * A `processed` of 500 without a phase total gives ' · 500 条'; 0 leaves the count out. An unknown
 * phase is called '资料'.
 */
function busyDetail({ phase, processed, phase_total: total, products_completed: hasProducts }: Status): string {
  const ready = hasProducts && phase !== 'products' ? '商品已就绪 · ' : '';
  const done = processed ? ` · ${count(processed)}${total ? `/${count(total)}` : ''} 条` : '';
  return ready + (phases[phase ?? ''] ?? '资料') + done;
}

const details: Readonly<Record<Step, (status: Status) => string>> = {
  complete: completeDetail,
  failed: ({ products_completed: hasProducts }) =>
    hasProducts ? '商品可以照常查询，其余资料还没有备份。' : '商品还没有备份完，请检查门店电脑后重试。',
  pending: ({ products_ready: hasProducts }) =>
    hasProducts ? '商品可以照常查询，其余资料稍后备份。' : '门店电脑空闲时会自动开始。',
  busy: busyDetail,
};

export function presentation(status: Status): CompatibleCopyView {
  const step = stepOf(status);
  // Missing or unreadable progress becomes 0. Below it is held between 0 and 99, because the card
  // takes 100 as the sign of a complete copy.
  const percent = Number(status.progress) || 0;
  return {
    title: step === 'busy' && status.completed_at ? '正在更新旧收银软件的资料' : titles[step],
    detail: details[step](status),
    progress: step === 'complete' ? 100 : Math.min(99, Math.max(0, percent)),
    busy: step === 'busy',
    retry: step === 'failed' || step === 'pending',
    indeterminate: step === 'busy' && !status.total,
  };
}
