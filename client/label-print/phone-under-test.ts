import { vi } from 'vitest';
import type { PrinterState } from '../core/host/bridges';
import { ApiError, errorMessage } from '../core/requests/error';
import { listenToPhone } from './phone-port/calls';
import { answers, printerProfile, scopeOf } from './workbench-under-test';

/** For page tests: a phone's app that does nothing by itself. */

type Answer = unknown | Error | ((call: PhoneCall) => unknown);

/** By the action; an error is a refusal, a function may answer later, and what isn't here is never answered. */
export const phoneAnswers = new Map<string, Answer>();

export type PhoneCall = Record<string, unknown> & { id: string; action: string };
export const phoneCalls: PhoneCall[] = [];

export const phoneCallsOf = (action: string): PhoneCall[] => phoneCalls.filter((call) => call.action === action);

export const beltAddress = 'DC:0D:30:52:A1:4F';

export const printerState = (changes: Partial<PrinterState> = {}): PrinterState => ({
  phase: 'connected',
  message: '',
  mode: 'classic',
  devices: [],
  connected_id: 'belt',
  preferred_id: '',
  bluetooth_address: beltAddress,
  driver: '',
  builtin_supported: false,
  transport_warm: true,
  immediate_ready: true,
  builtin_standby: false,
  ...changes,
});

/** What the phone itself says; the reply comes as text, as a real one does. */
export const replyFromPhone = (reply: unknown): void =>
  window.VarnoPrinters?.onmessage?.({ data: typeof reply === 'string' ? reply : JSON.stringify(reply) });

async function answer(call: PhoneCall): Promise<void> {
  const { id, action } = call;
  if (!phoneAnswers.has(action)) return;
  const prepared = phoneAnswers.get(action);
  try {
    const data = typeof prepared === 'function' ? await prepared(call) : await prepared;
    if (data instanceof Error) throw data;
    replyFromPhone({ id, ok: true, data });
  } catch (error) {
    const { code } = error instanceof ApiError ? error : {};
    replyFromPhone({ id, ok: false, error: errorMessage(error), code });
  }
}

export const phoneScope = (database = '7') => ({ ...scopeOf(database), source_platform: 'ANDROID' as const });

/** A printer on the belt, set up for this phone. */
export const beltProfile = (changes: Parameters<typeof printerProfile>[0] = {}) =>
  printerProfile({
    id: 'belt',
    target_kind: 'ANDROID_BLUETOOTH',
    target_device_id: phoneScope().device_id,
    queue_name: '',
    protocol: 'TSPL',
    bluetooth_address: beltAddress,
    ...changes,
  });

/** After `beginLabels`: the same page in the phone's app, with a printer on the belt. */
export function beginPhone(database = '7'): void {
  phoneCalls.length = 0;
  phoneAnswers.clear();
  phoneAnswers.set('label_connection_status', () => printerState());
  phoneAnswers.set('status', () => printerState());
  vi.stubGlobal('VarnoPrinters', {
    onmessage: null,
    postMessage(text: string) {
      const call: PhoneCall = JSON.parse(text);
      phoneCalls.push(call);
      void answer(call);
    },
  });
  listenToPhone();
  answers.set('scope', phoneScope(database));
  answers.set('profiles', { profiles: [beltProfile()] });
}
