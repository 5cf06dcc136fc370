/*
 * Words the two warnings before a deletion and asks them in turn. The second is asked only if the
 * first was confirmed, and the subject is checked before the first and after each answer. `asked`
 * holds the keys whose questions are open.
 */
import type { CatalogDeleteConfirmation, CatalogDeleteQuestion } from '../services';

/** Two warnings, one after the other: what is deleted here can't be brought back. */

const asked = new Set<string>();

export function deletionQuestion(key: string, kind_label: string, name: string): CatalogDeleteQuestion {
  const isCategory = kind_label === '分类';
  return {
    key,
    kind_label,
    name,
    first_warning: `删除后，${kind_label}“${name}”不会再出现在商品可选的${kind_label}里。${
      isCategory ? '如有二级分类，也要先处理；按此分类筛选和统计可能受影响。' : ''
    }还有商品在用时，不会删除。`,
    final_warning: `真的要删除${kind_label}“${name}”吗？删除后不能再选用，也不能一键撤销；重新新建不会自动恢复原来的设置。${
      isCategory ? '以前的销售会归到“未分类”。' : ''
    }`,
  };
}

/** True only when both warnings were confirmed, and what they are about is still the same. */
export const confirmDeletion: CatalogDeleteConfirmation['confirm'] = async (
  { key, kind_label, name, first_warning, final_warning },
  { isCurrent },
) => {
  // Missing text is an error and throws; a question that is declined, outdated or already open
  // answers false.
  const isComplete = [key, kind_label, name, first_warning, final_warning].every(Boolean);
  if (!isComplete || typeof isCurrent !== 'function') throw new Error('删除的资料不完整，请重新打开后再试');
  // A check that throws counts as a change, so nothing is deleted on its account.
  const isSame = (): boolean => {
    try {
      return isCurrent();
    } catch {
      return false;
    }
  };
  if (!isSame() || asked.has(key)) return false;
  const dialog = window.LumatraDialog;
  if (!dialog?.confirm) throw new Error('确认窗口尚未就绪，请重新打开后再试');
  const ask = async (title: string, message: string, confirmText: string): Promise<boolean> => {
    const common = { icon: '!', cancelText: '取消', focusCancel: true, rejectDoubleClick: true, isCurrent: isSame };
    // Checked again after the answer, because the form may have moved on while the dialog was
    // open.
    return (await dialog.confirm({ ...common, title, message, confirmText })) && isSame();
  };
  asked.add(key);
  try {
    return (
      (await ask(`确定删除${kind_label}“${name}”吗？`, first_warning, '继续删除')) &&
      (await ask('最后一次提醒', final_warning, '确认删除'))
    );
  } finally {
    // Released on failure too, or this key could never be asked about again.
    asked.delete(key);
  }
};
