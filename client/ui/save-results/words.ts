import type { ResultKind } from '../services';

const saveFailed =
  /保存失败|无法保存|未能保存|保存未完成|保存出错|保存错误|保存异常|保存未成功|未保存成功|没.{0,4}保存成功/;
/** "还没保存", "还不能保存", "没有确认保存成功", but not "已保存，但列表没有刷新". */
const notSaved = /(?:没|未|不能|无法).{0,4}保存/;
const stillPending =
  /不知道|待核对|待确认|待处理|结果未知|待同步|已提交|已保存在手机|已保存在本机|尚未确认|未确认保存|保存结果未确认|等待(?:连接|电脑|同步|核对)|手机.*草稿/;
const caveat = /(?:但|但是|不过|然而).*(?:失败|错误|异常|无法|未能)/;
const needsAttention =
  /失败|错误|异常|无法|未能|权限不足|没有.*权限|拒绝|超时|不能为空|不支持|未完成|未连接|连接中断|未找到|不存在|不可用|需要核对|请先|请填写|请检查|请选择|不能|尚未|没有变化|无变化|无效|已取消/;
const saved = /保存成功|已保存|保存完成|成功保存/;
/** What is still under way, and what was told when it happened. */
const noNews = /^(?:正在保存|保存中|提交中|上次没有保存成功)/;
const saveWord = /保存|提交|\bsave\b|guardar/i;
const successStatement = /^(.{0,100}?(?:保存成功|已保存|保存完成|成功保存))(?:[。.!！]|[，,]?共\s*\d|$)/;

/** Except between an amount and its sign, which stay together. */
const whiteSpace = /[^\S\u00a0]+/g;

export function oneLine(text: unknown): string {
  return String(text ?? '')
    .replace(whiteSpace, ' ')
    .trim();
}

/** The text as it is shown: a message may have several lines. */
export function tidyLines(text: unknown): string {
  return String(text ?? '')
    .split('\n')
    .map(oneLine)
    .filter(Boolean)
    .join('\n');
}

/** What the words of a text say about an outcome; null when they say nothing. */
export function classifyOutcome(message: unknown, hint = ''): ResultKind | null {
  const text = oneLine(message);
  if (!text) return null;
  if (hint === 'error' || saveFailed.test(text)) return 'error';
  if (stillPending.test(text)) return 'pending';
  if (caveat.test(text)) return 'error';
  if (hint === 'warning' || needsAttention.test(text)) return 'warning';
  return saved.test(text) || hint === 'success' ? 'success' : null;
}

/** What a message is about, in the order of its weight: work that isn't saved, another error, a save, the rest. */
export type Weight = 'unsaved' | 'error' | 'saved' | 'news';

export function weightOf(text: string, kind: string): Weight {
  if (kind === 'error') return saveFailed.test(text) || notSaved.test(text) ? 'unsaved' : 'error';
  return kind === 'success' && saved.test(text) ? 'saved' : 'news';
}

/** Texts that tell how a save went, as opposed to any other outcome. */
export const tellsOfSave = (text: string): boolean => saved.test(text) || saveFailed.test(text);

export const isNoNews = (text: string): boolean => noNews.test(text);

export const namesSaving = (text: string): boolean => saveWord.test(text);

/** "保存成功，共 12 件" says no more in a toast than "保存成功". */
export function shortSuccess(text: string): string {
  return successStatement.exec(text)?.[1] ?? text;
}

/** Two texts that differ only in their final marks are the same message. */
export const withoutFinalMarks = (text: string): string => text.replace(/[。.!！]+$/, '');
