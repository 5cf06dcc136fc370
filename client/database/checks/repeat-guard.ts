/*
 * Remembers the network on which a connection last succeeded and allows reuse only there.
 * markSuccess stores the identity that identifyNetwork builds from the current report; canReuse
 * builds it afresh at each call and compares the two.
 */
import type { ConnectionRepeatGuard } from '../services';
import { normaliseNetwork } from '../trace/route';

interface RepeatGuardOptions {
  now?: () => number;
  network?: () => unknown;
}

function flagWord(value: boolean | undefined): string {
  if (value === undefined) return '';
  return value ? 'yes' : 'no';
}

/** Tells one network from another. Empty when it can't: an unknown connection, or a Wi-Fi without name and address. */
export function identifyNetwork(report: unknown): string {
  const {
    transport,
    internet,
    internet_validated: validated,
    ssid = '',
    wifi_ip: address = '',
  } = normaliseNetwork(report);
  if (transport === 'unknown' || (transport === 'wifi' && !ssid && !address)) return '';
  // Name and address matter for Wi-Fi alone. A cellular report with internet true and no
  // validation flag gives "cellular|yes|".
  const place = transport === 'wifi' ? [ssid, address] : [];
  return [transport, flagWord(internet), flagWord(validated), ...place].join('|');
}

export function createDatabaseConnectionRepeatGuard(options: RepeatGuardOptions = {}): ConnectionRepeatGuard {
  const { now = Date.now, network = () => ({ transport: 'unknown' }) } = options;
  let identity = '';
  let succeededAt = 0;
  const networkIdentity = () => identifyNetwork(network());
  return {
    networkIdentity,
    markSuccess() {
      identity = networkIdentity();
      succeededAt = now();
    },
    canReuse({ healthy }) {
      // Zero means that no success has been marked yet.
      if (!healthy || succeededAt === 0) return false;
      const present = networkIdentity();
      // Two empty identities would be equal, yet prove nothing.
      return present !== '' && present === identity;
    },
  };
}
