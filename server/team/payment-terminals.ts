/*
 * Binds a card reader to a till or releases it, and answers with the record as stored. Rank and
 * text are checked first; till, reader and revision are then read and written in one immediate
 * transaction, so nobody else can write between the revision check and the insert.
 */
import type { Database } from 'better-sqlite3';
import type { PaymentTerminal } from '../../contract/people';
import type { Id } from '../../contract/values';
import { conflict, invalidInput, notAllowed } from '../requests/errors';
import type { Fields } from '../requests/input';
import type { TeamManager } from './managers';
import { requirePerson } from './people';
import { readLine } from './person-input';
import { findTerminal } from './records';

/** Links the card reader beside a till of the shop's older program, or takes the link away. */
export function changeTerminal(db: Database, manager: TeamManager, id: Id, fields: Fields): PaymentTerminal {
  if (manager.rank === 'helper') throw notAllowed('只有店主和店长可以管理刷卡机。');
  const isBinding = fields.oneOf('action', ['bind', 'unbind'] as const) === 'bind';
  const serial = isBinding ? readLine(fields, 'serial', 64) : '';
  const model = isBinding ? readLine(fields, 'model', 64) : '';
  if (isBinding && !serial) throw invalidInput('请填写刷卡机序列号。', 'serial');
  const change = db.transaction((): PaymentTerminal => {
    const till = requirePerson(db, id);
    if (till.source_device_id === null) throw conflict('只有原收银软件的收银台可以对应刷卡机。', 'NO_TERMINAL');
    const known = findTerminal(db, id);
    // Content that is already stored is answered before the revision is compared. A repeat after a
    // lost answer therefore succeeds with its outdated revision, and nothing is written.
    if (known.serial === serial && known.model === model) return known;
    if (fields.whole('expected_revision') !== known.revision)
      throw conflict(changedSince(known), undefined, { conflict: known });
    if (isBinding && till.status !== 'active') throw conflict('这台收银设备已停用，不能对应刷卡机。', 'DISABLED');
    // Unbinding writes a row too instead of deleting it, so the revision goes on counting and an
    // older form can't match it again.
    db.prepare('INSERT OR REPLACE INTO payment_terminals (person_id, serial, model, revision) VALUES (?, ?, ?, ?)').run(
      id,
      serial,
      model,
      known.revision + 1,
    );
    return findTerminal(db, id);
  });
  return change.immediate();
}

const changedSince = ({ bound, model, serial }: PaymentTerminal): string =>
  `刷卡机对应刚刚在其他设备修改过：现在${bound ? `是 ${[model, serial].filter(Boolean).join(' · ')}` : '没有对应刷卡机'}。请核对后再保存。`;
