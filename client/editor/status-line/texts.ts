/** What the editor's status box says, and how much it matters. */

const attention =
  /失败|错误|无法|不能|尚未|未确认|未刷新|请先|正在|处理中|超时|中断|重新|暂存|已在其他设备|结果.*核对/s;

/** Stays until it is read. */
export const needsAttention = (message: string): boolean => attention.test(message);

const confirmation = ['零售价尚未保存，请确认金额', '如果正确，请再次点击保存。'] as const;

/** The request to look at a price again stands on two lines. */
export function linesOf(message: string): readonly string[] {
  return ['；', ''].some((joint) => message === confirmation.join(joint)) ? confirmation : [message];
}
