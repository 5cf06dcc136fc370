/*
 * Fetches the official indices and throws when the reply has no record of sources, though a single
 * series may still be missing from it.
 */
import { payrollPaths, type SalaryIndices } from '../../../contract/payroll';
import { isRecord } from '../../core/json-record';
import { services } from '../../core/services';

/** The official figures as they are published now. */
export async function readSalaryIndices(): Promise<SalaryIndices> {
  const reply = await services.api<SalaryIndices | null>(payrollPaths.indices, { transientRetry: false });
  if (!isRecord(reply?.sources)) throw new Error('官方数据不完整，请稍后再试。');
  return reply;
}
