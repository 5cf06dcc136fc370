/*
 * Searches for product databases and lets one be used or copied. The host's list is cut down to
 * the usable candidates, and each of them gets a card. With migration a press starts a job through
 * startSetupJob; without it the choice is confirmed and finishDatabaseSetup leaves the page. A
 * single candidate outside a migration is confirmed without a press. A list that arrives after
 * another screen has opened is dropped.
 */
import type { SetupCandidate, SetupFinish, SetupJob } from '../../../contract/store-host';
import { randomUuid } from '../../core/values/random-uuid';
import { count } from '../../ui/numbers/amounts';
import { actionButton, paragraph, runSetupAction, setupButton, showFailure, showSetupFeedback } from './actions';
import { finishDatabaseSetup, startSetupJob } from './jobs';
import { screenIsCurrent } from './page';
import { setupRequest } from './requests';

/**
 * The fingerprint goes along with the id, so the host gets back both as they stood in its list.
 */
const choiceOf = ({ candidate_id, database_fingerprint }: SetupCandidate) => ({ candidate_id, database_fingerprint });

const confirmLegacy = (candidate: SetupCandidate): Promise<SetupFinish> =>
  setupRequest('legacy/confirm', choiceOf(candidate));

/** The product databases of the other program on this computer: to be shared with it, or to be copied from. */
export async function renderCandidateFlow(content: HTMLElement, migration: boolean): Promise<void> {
  if (!migration) {
    const note = '正在识别这台电脑并连接收银数据库。首次连接成功后，这台电脑将绑定当前柏砚账号，以后自动进入。';
    content.append(paragraph(note));
  }
  const searching = paragraph('正在查找商品数据库…', 'searching');
  searching.setAttribute('role', 'status');
  content.append(searching);
  const isCurrent = screenIsCurrent();
  try {
    const { candidates } = await setupRequest<{ candidates: SetupCandidate[] }>('candidates', {});
    // Without this a late list would still be drawn, and a lone candidate confirmed, after the
    // user had moved on.
    if (!isCurrent()) return;
    searching.remove();
    showCandidates(
      content,
      candidates.filter(({ usable }) => usable),
      migration,
      isCurrent,
    );
  } catch (error) {
    if (!isCurrent()) return;
    searching.textContent = '数据库检查未完成。';
    searching.classList.remove('searching');
    const again = setupButton('重新检查', () => {
      // Emptied first, since the new round appends its own note and search line.
      content.replaceChildren();
      showSetupFeedback();
      void renderCandidateFlow(content, migration);
    });
    content.append(again);
    showFailure(error);
  }
}

function showCandidates(
  content: HTMLElement,
  candidates: readonly SetupCandidate[],
  migration: boolean,
  isCurrent: () => boolean,
): void {
  // Undefined for an empty list; otherwise the first candidate, which is confirmed below just when
  // the length is 1.
  const [only] = candidates;
  if (!only) {
    const host = document.createElement('a');
    host.href = '/device-setup?from=database-setup';
    host.textContent = '检查本店数据库主机 →';
    content.append(paragraph('未找到可用的商品数据库。'), host);
    return;
  }
  for (const candidate of candidates) content.append(candidateCard(candidate, migration));
  if (migration) content.append(paragraph('原商品数据库不会改变，原软件可以继续使用。', 'note'));
  else if (candidates.length === 1) {
    // The card is on screen as well, so a failed confirmation can be tried again with its button.
    void runSetupAction(async () => {
      const finish = await confirmLegacy(only);
      if (isCurrent()) finishDatabaseSetup(finish);
    });
  }
}

function candidateCard(candidate: SetupCandidate, migration: boolean): HTMLElement {
  const card = document.createElement('div');
  card.className = 'card candidate';
  const name = document.createElement('b');
  name.textContent = candidate.name;
  const take = migration
    ? () => startSetupJob(() => startMigration(candidate))
    : async () => finishDatabaseSetup(await confirmLegacy(candidate));
  card.append(
    name,
    paragraph(`商品数量：${count(candidate.product_count)}`),
    actionButton(migration ? '复制到柏砚' : '使用这个数据库', take, true),
  );
  return card;
}

function startMigration(candidate: SetupCandidate): Promise<SetupJob> {
  // A new id for each press; when setupRequest sends again after a refused token, the body and its
  // id stay the same.
  return setupRequest('jobs', { mode: 'migration', request_id: randomUuid(), ...choiceOf(candidate) });
}
