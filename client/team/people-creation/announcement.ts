import type { TeamPersonRecord } from '../../../contract/people';
import type { CreatorHost } from './creator-host';

/**
 * How the form stands to the person who was made: all of it is in her record, or it was changed after it had been sent,
 * or she comes from an earlier form that had been taken for lost.
 */
type FormOutcome = 'whole' | 'changed' | 'earlier';

const notices: Readonly<Record<FormOutcome, string>> = {
  whole: '人员资料已保存，请由本人完成店内人员激活并设置密码；资料保存不等于设备授权。',
  changed: '资料已按第一次提交的内容保存；之后的修改还在表单里，没有保存，请在人员卡片里补改。',
  earlier: '之前那笔新增已经成功；现在填写的这一位还没有保存，请再按“保存”。',
};
const endings: Readonly<Record<FormOutcome, string>> = {
  whole: '下一步：在卡片里生成授权码，在那台设备上激活。',
  changed: '之后的修改没有保存，请在卡片里补改。',
  earlier: '这是之前那笔新增；现在填写的还没有保存。',
};

/** Says who is there now, and leads to the card once that has been read. */
export async function announceCreation(
  host: CreatorHost,
  person: TeamPersonRecord,
  outcome: FormOutcome,
): Promise<void> {
  host.tell(notices[outcome]);
  host.clearFilters();
  host.revealLater(person);
  const name = person.device_name || person.display_name || '新设备';
  const number = person.staff_number ? ` · ${person.staff_number}` : '';
  void ask(`已添加 ${name}${number}。${endings[outcome]}`).then(() => {
    if (host.isLive()) host.allowReveal();
  });
  try {
    await host.reload();
  } catch {
    if (host.isLive()) host.tell(`${notices[outcome]} 列表还没有刷新，请稍后重新查询。`);
  }
}

async function ask(message: string): Promise<void> {
  if (!window.LumatraDialog) {
    window.alert(`添加成功：${message}`);
    return;
  }
  // The person is there, whatever becomes of the dialog.
  await window.LumatraDialog.alert({ title: '添加成功', icon: '✓', message, confirmText: '查看员工' }).catch(() => {});
}
