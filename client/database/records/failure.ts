/*
 * Explains a failed connection in a dialog and carries out the remedy that the user accepts. The
 * feedback module reports the failure; the text then comes from the access data, the chosen
 * database or the trace. Accepting either leads to the database set-up or tries the connection
 * again. isAsking keeps it to one question at a time.
 */
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { explainNoDatabase } from '../chosen/no-database';
import { selectedDatabaseResource } from '../chosen/resource';
import type { ConnectionFeedback } from '../services';
import { failureSummary } from '../trace/explanation';
import { backupOpeningEvent, startDatabaseFeedback } from './feedback';

let isAsking = false;

async function tryAgain({ retry }: ConnectionFeedback): Promise<void> {
  // The attempt starts before the feedback opens and is awaited after it, so a rejection still
  // reaches the caller's catch.
  const attempt = retry?.();
  window.VarnoDatabaseFeedback?.open();
  await attempt;
}

/** Says to someone who waits for the connection why there is none, and offers what helps. */
async function explainConnectionFailure(feedback: ConnectionFeedback): Promise<void> {
  if (isAsking) return;
  const [record] = services.databaseConnectionTrace.history();
  const summary = record && failureSummary(record);
  const without = explainNoDatabase(state.databaseAccess?.resources);
  const replaced = selectedDatabaseResource()?.replaced;
  isAsking = true;
  // The order decides: a missing set-up comes before a replaced database, and only when neither
  // applies does the trace supply the reason, with general words if it has none.
  const accepted = await services.showVarnoConfirm(
    feedback.needsSetup
      ? {
          icon: '店',
          title: without.label,
          message: without.reason,
          confirmText: without.shop ? '查看授权' : '去设置',
          cancelText: '暂时关闭',
        }
      : replaced
        ? {
            icon: '店',
            title: '门店电脑换了商品数据库',
            message: `${replaced}请在数据库列表里改用现在的商店；没有它时，请店主重新授权。`,
            confirmText: '去设置',
            cancelText: '暂时关闭',
          }
        : {
            icon: '连',
            title: summary?.reason ?? '商品数据库没有连接',
            message: summary?.action ?? '请检查网络和数据库电脑，然后重新连接。',
            confirmText: '重新连接',
            cancelText: '暂时关闭',
          },
  );
  // Released before the remedy runs, so that a retry which fails can be explained in its turn.
  isAsking = false;
  if (!accepted) return;
  try {
    await (feedback.needsSetup || replaced ? services.openWayToDatabase() : tryAgain(feedback));
  } catch (error) {
    showFailure(error);
  }
}

/** The page's connecting dialog, and what is said when it ends without a connection. */
export function startConnectionFeedback(): void {
  startDatabaseFeedback((feedback) => void explainConnectionFailure(feedback));
  // A backup that is offered for the same failure says all of this itself.
  document.addEventListener(backupOpeningEvent, () => {
    // Closes the dialog only while this module's own question is open; otherwise it could shut one
    // that belongs to something else.
    if (isAsking) services.closeVarnoActionDialog();
  });
}
