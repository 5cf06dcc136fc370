/** Asked although it can be undone: whoever is serving a customer would be thrown out in the middle. */
export async function confirmDismissal(name: string, isCurrent: () => boolean): Promise<boolean> {
  const isConfirmed = await window.LumatraDialog?.confirm({
    icon: '停',
    title: `停用“${name}”？`,
    message: '会马上退出登录，正在做的事随即中断。\n销售记录和资料都保留，以后可以重新启用。',
    confirmText: '停用',
    focusCancel: true,
    isCurrent,
  });
  return isConfirmed === true && isCurrent();
}
