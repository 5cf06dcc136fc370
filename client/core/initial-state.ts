import type { AppState } from './state';

export const coreState = {
  noticeTimer: null,
  autoPosConfigurationStarted: false,
  ownDatabaseHealth: null,
  clientNetworkProfile: null,
  clientNetworkProfilePromise: null,
  databaseAccessSession: null,
  databaseConnection: null,
  authorizedLanDatabase: null,
} satisfies Partial<AppState>;
