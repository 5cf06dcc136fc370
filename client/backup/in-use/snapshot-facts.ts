import type { DatabaseBackupSnapshot } from '../../../contract/backup';

const moment = new Intl.DateTimeFormat('es-AR', {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});
const count = new Intl.NumberFormat('es-AR', { useGrouping: 'always' });

/** What people are told of a backup, in this device's time. */
export function snapshotFacts({ lastSuccess, itemCount }: DatabaseBackupSnapshot): { time: string; products: string } {
  return { time: moment.format(new Date(lastSuccess)), products: count.format(itemCount) };
}
