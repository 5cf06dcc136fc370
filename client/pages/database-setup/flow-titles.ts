/**
 * Holds the title of each set-up way, with a general one for unknown keys.
 */
const titles = {
  native: '新开店',
  import: '从 U 盘导入',
  legacy: '同时使用两个软件',
  migration: '完全切换到柏砚',
  backup: '自动备份与恢复',
} as const;

export type FlowKey = keyof typeof titles;

/**
 * Own keys only: "toString" is inherited and would pass an "in" test.
 */
export const isFlowKey = (key: string): key is FlowKey => Object.hasOwn(titles, key);
export const flowTitle = (key: string): string => (isFlowKey(key) ? titles[key] : '配置商品数据库');
