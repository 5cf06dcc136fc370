/*
 * Turns the phases, errors and field names of a check into the texts that the user reads. Titles
 * and notes come from tables by phase, summaryOf sorts an error by its wording, and stoppedText
 * chooses the reason why a save waits, borrowing from noteOf for the blocked cases. The functions
 * keep no state, so the same view gives the same text.
 */
import { productFieldNames } from '../../core/values/product-field-names';
import { comparedFields } from './compare';
import type { BackupFirstPhase, BackupFirstView } from './services';

/**
 * Entries written out here come after the spread, so they win over a compared field of the same
 * name.
 */
const labels: Readonly<Record<string, string | undefined>> = {
  ...Object.fromEntries(comparedFields.map((field) => [field, productFieldNames[field]])),
  posInventoryDelta: productFieldNames.inventory_delta,
  // Words of this check alone.
  additional_info: '商品说明',
  carton_price: '整箱价格',
  promotion_start_quantity: '优惠起量',
  product_form: '商品属性',
  package_weight_kg: '整包重量',
  editor_note: '商品备注',
};

export const labelOf = (field: string): string => labels[field] ?? field;

/** The first few of them; the phone's own small inputs only help to fill in the others. */
function someLabels(fields: readonly string[]): string {
  // Fields without a label drop out before the count. With five labels the first three are named,
  // followed by “等 5 项”: the number is the total, not the rest. With none the result is empty, and
  // lostText then says “内容”.
  const known = fields.map((field) => labels[field]).filter((label) => label !== undefined);
  return known.slice(0, 3).join('、') + (known.length > 3 ? `等 ${known.length} 项` : '');
}

const titles: Readonly<Record<BackupFirstPhase, string>> = {
  checking: '正在核对最新资料',
  ready: '资料已是最新',
  changed: '这件商品在别处改过',
  failed: '最新资料没有核对成',
  blocked: '这件商品现在不能修改',
  local: '已载入本机待同步修改',
};

const partialNote = '供应商、净含量等资料尚未核对。请更新电脑端柏砚后重新核对；当前可修改基本商品。';

export function titleOf(phase: BackupFirstPhase, partial: boolean, isPhone: boolean): string {
  // A partial check matters only once it has succeeded; every other phase keeps its title from the
  // table.
  if (phase !== 'ready' || !partial) return titles[phase];
  return isPhone ? '价格和库存已是最新' : '基本资料已核对';
}

export function noteOf(
  phase: BackupFirstPhase,
  { error, conflicts, partial, stagingBlocked }: BackupFirstView,
): string {
  // This goes before the phase, because the note for 'failed' promises that changes can be saved
  // to the phone, which doesn't hold here.
  if (stagingBlocked) return '这次的修改不能存在手机里，请等连接恢复后再保存。';
  const notes: Record<BackupFirstPhase, string> = {
    checking: '',
    ready: partial ? partialNote : '',
    changed: conflicts.length > 0 ? '您也改过其中几项，请选好用哪个，再点“确认更新”。' : '您输入的内容会保留。',
    failed: '输入会保留，可保存到手机；联网后核对并同步。',
    blocked: error || '请关闭后重新查询这件商品。',
    local: '可以接着改，保存后和原来的修改一起同步。',
  };
  return notes[phase];
}

const ofComputer = /电脑|主机|响应|502|503|504/i;
const ofNetwork = /网络|断网|offline|network|fetch|连接|超时|timeout/i;

/** The same in the place of the sales figures, where there is little room. */
export function summaryOf(phase: 'checking' | 'failed', error: string): { title: string; detail: string } {
  if (phase === 'checking') return { title: '正在核对', detail: '可以先改' };
  const detail = '修改可先保存到手机，连接恢复后再核对';
  // The computer must be tried first: “连接门店电脑失败（502）” fits both patterns, through “电脑” and 502
  // here and “连接” below, and would otherwise be put down to the network.
  if (ofComputer.test(error)) return { title: '电脑没有回应，正在显示手机备份', detail };
  if (ofNetwork.test(error)) return { title: '网络暂时断开，正在显示手机备份', detail };
  return { title: '没有核对成，正在显示手机备份', detail };
}

export const waitingForCheck = '正在核对最新资料…';
export const keptWithoutConnection = '没有连接商品数据库，修改会先保存在手机里';

/** What the user typed in vain. */
export const lostText = (fields: readonly string[]): string => `您改的${someLabels(fields) || '内容'}要重新输入`;
export const replacedText = (fields: readonly string[]): string =>
  `这件商品刚在别处改过，已换成最新资料。${lostText(fields)}`;

/** Why a save doesn't go on. */
export function stoppedText(view: BackupFirstView): string {
  // Blocked views come first, since stagingBlocked can accompany any phase. What is left for the
  // last line is 'checking', 'failed' and 'local'.
  if (view.stagingBlocked || view.phase === 'blocked') return noteOf(view.phase, view);
  if (view.phase === 'changed') return '这件商品在别处改过，请先看最上面的变化，再点“确认更新”';
  if (view.phase === 'ready') return '这件商品刚换成最新资料，请看一遍再保存';
  return '连接正在恢复，请稍等一下再保存';
}
