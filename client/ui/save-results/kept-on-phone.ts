/** What became of a change that waits on the phone for the shop's database. */
export const keptOnPhone = {
  saved: '已保存到手机，待同步；电脑商品尚未更新。',
  takenBack: '已改回原样，原来的修改不再同步',
} as const;
