import type { JobKey } from '../../../contract/people';

/** What the creator makes: somebody with a job, a device of the till, or a place at the till. */
export type CreationKind = JobKey | 'register';

/** Whoever adds a device knows what it is for sooner than what the job is called. */
export const deviceLabels: { readonly [kind in CreationKind]?: string } = {
  cashier: '收银设备',
  stocker: '理货设备',
  fiambrera: '冷切设备',
  verdulero: '蔬果设备',
  carnicero: '肉柜设备',
  camionero: '配送设备',
  custom: '自定义设备',
  manager: '店长设备',
};

export const deviceLabel = (kind: CreationKind, otherwise: string): string => deviceLabels[kind] ?? otherwise;
