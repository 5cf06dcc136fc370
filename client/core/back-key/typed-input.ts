/** Forms with `data-forgets` don't keep what stands in them: whoever leaves one by the back key is asked first. */

const forgetful = '[data-forgets]';
const typed = new Set<Element>();

/** Once out of sight, it is given up or saved. */
function dropUnseen(): void {
  for (const field of typed) if (!field.checkVisibility()) typed.delete(field);
}

/** Whether this key, or closing what it has opened, would cost what somebody has typed. */
export function losesInput(key: Element, opened: Element | null): boolean {
  dropUnseen();
  const parts = [...typed].map((field) => field.closest(forgetful));
  return parts.some((part) => part !== null && (part.contains(key) || opened?.contains(part)));
}

export async function isInputGivenUp(): Promise<boolean> {
  const answer = await window.LumatraDialog?.confirm({
    icon: '存',
    title: '填写的内容还没有保存',
    message: '现在返回，刚才填写的内容会丢掉。',
    confirmText: '仍要返回',
    cancelText: '继续填写',
    focusCancel: true,
  });
  return answer !== false;
}

export function followTyping(): void {
  document.addEventListener('click', dropUnseen, true);
  document.addEventListener('input', ({ target, isTrusted }) => {
    if (isTrusted && target instanceof Element && target.closest(forgetful)) typed.add(target);
  });
  document.addEventListener('reset', ({ target }) => {
    for (const field of typed) if (target instanceof Element && target.contains(field)) typed.delete(field);
  });
}
