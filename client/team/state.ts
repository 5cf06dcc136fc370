import type { AppState } from '../core/state';

export const teamState = {
  account: null,
  teamTarget: null,
  userOffset: 0,
  userPageSize: 20,
  userTotal: 0,
  userQuery: '',
  userUsageRange: '7',
  userUsageStart: '',
  userUsageEnd: '',
  userUsage: new Map(),
} satisfies Partial<AppState>;
