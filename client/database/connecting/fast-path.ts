import { type NetworkInfo, readBridgeRecord } from '../../core/host/bridges';
import type { ConnectionFastPath } from '../services';

/** Whether a phone's own report says that it has working mobile data and no link to a local network. */
export function hasMobileDataOnly(report: Partial<NetworkInfo>): boolean {
  return (
    report.transport === 'cellular' &&
    report.active_transport === 'cellular' &&
    report.internet_validated === true &&
    report.active_internet_validated === true
  );
}

export const connectionFastPath: ConnectionFastPath = Object.freeze({
  skipLanProbe(): boolean {
    try {
      return hasMobileDataOnly(readBridgeRecord<NetworkInfo>(window.VarnoAndroid?.getNetworkInfo?.()));
    } catch {
      // A report that can't be read is no reason to skip the search.
      return false;
    }
  },
});
