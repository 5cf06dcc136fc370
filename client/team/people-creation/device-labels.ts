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

/** For devices and places of the till, from which one might expect that they open it. */
export const tillRecordNote =
  '目前只登记收银设备、收银台和使用时间；打开收银要登录店主的账号，或在“其他账号”里设为店员、店长的账号。';

export const deviceLabel = (kind: CreationKind, otherwise: string): string => deviceLabels[kind] ?? otherwise;
