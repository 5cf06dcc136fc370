import type { ClientSurface } from '../../../contract/core';

/** How the top bar describes this device and its way to the shop's database. */

export type Surface = 'host' | 'detecting' | 'client';

export function surfaceOf(surface: Partial<ClientSurface> | null | undefined): Surface {
  if (surface?.mode === 'store_host' && surface.enabled !== false) return 'host';
  return surface?.mode === 'detecting' ? 'detecting' : 'client';
}

export interface ConnectionFacts {
  /** A check is running, or there hasn't been one. */
  pending: boolean;
  mode: string | undefined;
  resourceId: string;
  localFailure: boolean;
  catalogFailure: boolean;
  androidCatalog: boolean;
  /** Products come from the phone's own copy. */
  phoneBackup: boolean;
}

export type WireState = 'connected' | 'pending' | 'failed';

/** A check in progress hides an earlier failure. */
export function wireState({ pending, mode, localFailure, catalogFailure }: ConnectionFacts): WireState {
  if (pending) return 'pending';
  return localFailure || catalogFailure || mode === 'unavailable' ? 'failed' : 'connected';
}

const connectionFailedText = '连接失败';

export function wireText(facts: ConnectionFacts): string {
  if (facts.phoneBackup) return '本机备份';
  const state = wireState(facts);
  if (state === 'pending') return '正在连接…';
  if (state === 'failed') return facts.androidCatalog || !facts.resourceId ? '未连接数据库' : connectionFailedText;
  if (facts.mode === 'lan') return '局域网已连接';
  return facts.mode === 'remote' ? '远程已连接' : '数据库已连接';
}
