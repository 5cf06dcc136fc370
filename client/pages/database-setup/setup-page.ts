/*
 * Wires the set-up page's buttons, reads the computer's status and decides what is shown first: a
 * job that is still active, the home screen, or a flow asked for through pageRequest. Flows open
 * through openSetupFlow, which checks the shared page state, empties the content area and lets one
 * renderer from the flows table fill it. The status has to be read before the home screen is put
 * together, since the note on the present shop and the bar for another owner's account both depend
 * on page.status.
 */
import type { SetupJob } from '../../../contract/store-host';
import { acceptReturnedKey } from '../../core/offline/accepted-key';
import { pageRequest } from '../../core/sign-in/page-request';
import { randomUuid } from '../../core/values/random-uuid';
import { actionButton, paragraph, runSetupAction, setupButton, showFailure, showSetupFeedback } from './actions';
import { renderBackupFlow } from './backup-flow';
import { renderCandidateFlow } from './candidate-flow';
import { returnToSetupChoices } from './choices';
import { noteOfDamage } from './damage';
import { earlierShopCards } from './earlier-shops';
import { type FlowKey, flowTitle, isFlowKey } from './flow-titles';
import { renderImportFlow } from './import-flow';
import { followSetupJob, showSetupJob, startSetupJob } from './jobs';
import { openScreen, page, part } from './page';
import { readStatus, setupRequest } from './requests';
import { showPresentShop } from './shelves';

function renderNativeFlow(content: HTMLElement): void {
  // The request id is made inside the function, so each call of start sends a new one.
  const start = () => setupRequest<SetupJob>('jobs', { mode: 'native', request_id: randomUuid() });
  content.append(
    paragraph('在这台电脑上建立一个空的商品数据库，然后就可以扫码添加商品。'),
    actionButton('新建柏砚商品数据库', () => startSetupJob(start), true),
  );
}

const elsewhere =
  '数据库在另一台电脑上时，这台电脑不用配置：返回柏砚，用店主账号登录，或在“系统设置 · 数据库”输入店主给的授权码。';

const atNewComputer = '导入后，商品、销售和收银员都和备份那天一样；其他账号要用原来的用户名重新注册，再由您开通权限。';

/** Nothing on the page takes a shop away without having said so. */
function noteOfPresentShop(key = ''): HTMLElement | string {
  // Without backup_available only an import gets a note; 'native', for example, yields '', which
  // append and before accept as empty text. Damage is looked at before the outcome texts, so a
  // damaged shop gets the way to its backup whatever the key.
  if (!page.status?.backup_available) return key === 'import' ? paragraph(atNewComputer, 'note') : '';
  if (page.status.damage) return noteOfDamage(page.status.damage, () => openSetupFlow('backup'));
  const outcome =
    key === 'import'
      ? '导入本店的备份，资料回到备份那天，收银机照常使用；导入别的备份，改用以前会先告诉您。现有资料会先自动备份。'
      : '配置完成后将改用新的数据库，现在的收银机不能再用它收款，没有入账的收银留在原来的数据库里。现有资料会先自动备份，导入这份备份就能换回。';
  return paragraph(`这台电脑已有商品数据库。${outcome}`, 'present-shop');
}

const flows: Record<FlowKey, (content: HTMLElement) => unknown> = {
  native: renderNativeFlow,
  import: renderImportFlow,
  legacy: (content) => renderCandidateFlow(content, false),
  migration: (content) => renderCandidateFlow(content, true),
  backup: renderBackupFlow,
};

/** Its owner alone sets it up; whoever else opens this page looks for the way to its products. */
function offerCodeAlone(): void {
  // Hiding the buttons is only half of it: openSetupFlow also refuses while of_other_account is
  // set, so a choice from pageRequest opens no flow either.
  for (const button of document.querySelectorAll<HTMLElement>('[data-open]')) button.hidden = true;
  part('home')
    .querySelector('.lead')
    ?.replaceChildren(
      '这台电脑保存的是另一位店主的商品资料。店主给您授权码后，您就能在这里使用。要开自己的店，请换一台电脑。',
    );
}

function openSetupFlow(key: string): void {
  // The key is any string from a data-open attribute or from pageRequest, so an unknown or empty
  // one ends here without a message.
  if (page.busy || page.activeJob || page.status?.of_other_account || !isFlowKey(key)) return;
  if (key === 'backup' && page.status?.backup_available !== true) return;
  openScreen('flow');
  showSetupFeedback();
  part('flow-title').textContent = flowTitle(key);
  const content = part('flow-content');
  content.replaceChildren();
  if (key !== 'backup') content.append(noteOfPresentShop(key));
  void flows[key](content);
  part('flow-title').focus();
}

export async function startSetupPage(): Promise<void> {
  void acceptReturnedKey().catch(() => {});
  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-open]')) {
    button.addEventListener('click', () => openSetupFlow(button.dataset.open ?? ''));
  }
  part('back').addEventListener('click', returnToSetupChoices);
  const line = part('status');
  try {
    const { active_job: job } = await readStatus();
    line.hidden = true;
    showPresentShop();
    // The await keeps a rejection inside this try, and the return leaves the home screen closed
    // while the job is followed.
    if (job) return await runSetupAction(() => followSetupJob(job, showSetupJob(job)));
    if (page.status?.of_other_account) offerCodeAlone();
    else document.querySelector('.ways')?.before(noteOfPresentShop(), ...earlierShopCards());
    openScreen('home');
    const choice = pageRequest('choice');
    if (choice === 'lan') showSetupFeedback(elsewhere);
    else openSetupFlow(choice);
  } catch (error) {
    showFailure(error);
    line.replaceChildren(
      '还没有读取到配置。',
      setupButton('重新读取', () => location.reload()),
    );
  }
}
