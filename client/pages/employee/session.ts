import type { StaffLoginContext, StaffModule } from '../../../contract/staff-page';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { errorStatus } from '../../core/requests/error';

/** What the sign-in card is for: the first time at a device, a forgotten password, or coming back. */
export type CardMode = 'activate' | 'reset' | 'restore';

interface StaffPage {
  /** Raised whenever somebody leaves: what was asked before is dropped. */
  epoch: number;
  /** While it is set, a person is signed in. */
  token: string | null;
  device: Id | null;
  store: Id | null;
  people: StaffLoginContext['people'];
  roleLabels: StaffLoginContext['role_labels'];
  storeName: string;
  loginRevision: string | null;
  /** One thing at a time: a second press does nothing. */
  busy: boolean;
  operator: Id | null;
  permissions: readonly string[];
  moduleVisibility: Partial<Record<StaffModule, unknown>>;
  /** The device may work for a member of the staff; without it nothing is asked. */
  centralAccount: boolean;
  /** Ten digits; empty while nobody has named one. */
  account: string;
  accountMode: CardMode;
}

const nobody = {
  token: null,
  people: [],
  loginRevision: null,
  busy: false,
  operator: null,
  permissions: [],
  moduleVisibility: {},
} satisfies Partial<StaffPage>;

/** The person who works here, for as long as the page lives. Nothing of it is kept on the device. */
export const staff: StaffPage = {
  epoch: 0,
  device: null,
  store: null,
  roleLabels: {},
  storeName: '',
  centralAccount: false,
  account: '',
  accountMode: 'activate',
  ...nobody,
};

export function forgetPerson(): void {
  Object.assign(staff, nobody, { epoch: staff.epoch + 1 });
}

export const isModuleOpen = (module: StaffModule): boolean => staff.moduleVisibility[module] === true;

/** Answers whether the same person is still at the page. */
export const holdPerson = (): (() => boolean) => holdCurrent(() => staff.epoch);

/** Answers a check that fails, without a word to anybody, once the person has left. */
export function requireSamePerson(): () => void {
  const isSame = holdPerson();
  return () => {
    if (!isSame()) throw new DOMException('页面已变化', 'AbortError');
  };
}

let onSessionLost = (_: unknown): void => {};
/** `action` is told when the server doesn't know the session any more: it ran out, or the person works elsewhere. */
export function followLostSession(action: typeof onSessionLost): void {
  onSessionLost = action;
}

/** The device's own program sends it: this page has no session that a server would know. */
export async function staffRequest<Reply>(path: string, body: object = {}): Promise<Reply> {
  const channel = window.NativeIdentity;
  if (!staff.centralAccount || !channel) throw new Error('请通过账号登录后使用人员功能');
  const [isSamePerson, checkPerson] = [holdPerson(), requireSamePerson()];
  const reply = await channel.call<Reply>('identity.request', { path, body }).catch((error: unknown) => {
    if (errorStatus(error) === 401 && staff.token !== null && isSamePerson()) onSessionLost(error);
    throw error;
  });
  checkPerson();
  return reply;
}
