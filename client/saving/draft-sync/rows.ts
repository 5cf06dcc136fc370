/*
 * Draws one row for each kept draft: its name, state, changed values and keys. The draft's status
 * picks a stage, which supplies the wording, the icon and the one key that moves the draft on. The
 * changed values come from the preview, old beside new. The keys carry their action, barcode and
 * request id as data attributes, which the click handler reads back.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { html, type Markup, rawHtml } from '../../core/dom';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { type IconName, icon } from '../../ui/look/icons';
import { offlineProductFieldLabel } from '../field-labels';
import { shownValue } from '../shown-values';
import { offlineProductPreviewBase, offlineProductPreviewEntries } from './preview';

type Status = OfflineProductDraft['status'];

interface Stage {
  /** As the list of waiting saves calls it. */
  label: string;
  look: string;
  icon: IconName;
  /** What happened, where the label doesn't say it. */
  note: string;
  /**
   * The click handler compares these words literally, and accepts 'check' only for an unknown
   * draft and 'requeue' only for a conflict. A new action needs a branch there.
   */
  action: 'sync' | 'check' | 'requeue';
  key: string;
}

/**
 * A status without an entry, such as 'synced', shows its raw name with the history icon, and gets
 * no key but the one to discard.
 */
const stages: Partial<Record<Status, Stage>> = {
  pending: { label: '修改待同步', look: 'wait', icon: 'phone', note: '', action: 'sync', key: '同步' },
  unknown: {
    label: '修改结果待确认',
    look: 'wait',
    icon: 'help',
    note: '上次保存时没有收到电脑的答复，可能已经存好了。点“核对结果”确认。',
    action: 'check',
    key: '核对结果',
  },
  conflict: {
    label: '修改冲突',
    look: 'bad',
    icon: 'warn',
    note: '电脑没有接受这次修改。放回待同步后，可以和电脑上的资料重新核对。',
    action: 'requeue',
    key: '放回待同步',
  },
};

/** The product's name, or what stands for it. */
export const draftName = ({ base, barcode }: OfflineProductDraft): string => base.name || barcode;

function changeLines(draft: OfflineProductDraft, lists: PosProductMetadata | null): Markup {
  const entries = offlineProductPreviewEntries(draft);
  if (entries.length === 0) return html`<p class="note">和原来的资料一样，没有看得见的修改。</p>`;
  const { base, changes } = draft;
  const lines = entries.map(([field, value]) => {
    // Each side is shown with its own category. If it went from '01' to '02', the old value is
    // read with '01' and the new one with '02'; if the category wasn't changed, both use '01'.
    const before = shownValue(field, offlineProductPreviewBase(draft, field), lists, base.category_code);
    const after = shownValue(field, value, lists, changes.category_code ?? base.category_code);
    return html`<div><dt>${offlineProductFieldLabel(field)}</dt><dd><s>${before}</s> <span aria-hidden="true">→</span> <b>${after}</b></dd></div>`;
  });
  return html`<dl>${lines}</dl>`;
}

export function draftRow(draft: OfflineProductDraft, lists: PosProductMetadata | null, isBusy: boolean): Markup {
  const stage = stages[draft.status];
  // Barcode and request id together find the draft again after a press. While work is running, the
  // keys are drawn disabled.
  const key = (action: string, look: string, text: string): Markup =>
    html`<button class="key ${look}" type="button" data-draft-action="${action}" data-barcode="${draft.barcode}" data-request-id="${draft.request_id}" ${isBusy && rawHtml('disabled')}>${text}</button>`;
  return html`<li>
    <header><b>${draftName(draft)}</b><span class="state ${stage?.look ?? 'plain'}">${rawHtml(
      icon(stage?.icon ?? 'history'),
    )}${stage?.label ?? draft.status}</span></header>
    <small>${draft.barcode}</small>
    ${changeLines(draft, lists)}
    ${stage?.note && html`<p class="note">${stage.note}</p>`}
    <footer>${key('discard', 'bare', '放弃修改')}${stage && key(stage.action, '', stage.key)}</footer>
  </li>`;
}
