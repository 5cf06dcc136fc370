import { join } from 'node:path';
import { findAccountByName } from './core/accounts';
import { issueRecoveryCode } from './core/recovery';
import { openAccountDatabase } from './database/files/schema';

// For the operator, once he knows who is asking: DATA_DIR=data node --import tsx server/issue-recovery-code.ts <user>
const db = openAccountDatabase(join(process.env.DATA_DIR ?? 'data', 'accounts.db'));
const account = findAccountByName(db, process.argv[2] ?? '');
if (account)
  console.log(`${account.username} (${account.user_number}): ${issueRecoveryCode(db, account.id, Date.now())}`);
else console.error('No account has this name or number.');
db.close();
process.exitCode = account ? 0 : 1;
