/*
 * Lets the user choose a backup file, uploads it and follows the job that the host answers with. A
 * press checks the file's name, then startSetupJob calls the upload, whose sent bytes drive a
 * progress block in the same container. readReply turns the finished request into a job or an
 * error. The headers are read anew for each attempt, so a second one carries the fresh token.
 */
import { backupFileExtension, type SetupJob } from '../../../contract/store-host';
import { randomUuid } from '../../core/values/random-uuid';
import { actionButton } from './actions';
import { startSetupJob } from './jobs';
import { createSetupProgress, type ShowProgress } from './progress';
import { leaveToSignIn, refusalOf, SetupError, setupAddress, setupHeaders, withFreshToken } from './requests';

export function renderImportFlow(content: HTMLElement): void {
  const label = document.createElement('label');
  label.className = 'file';
  const name = document.createElement('span');
  name.textContent = '点这里选择文件';
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = backupFileExtension;
  input.addEventListener('change', () => {
    name.textContent = input.files?.[0]?.name ?? '点这里选择文件';
  });
  label.append('选择 U 盘中的柏砚备份文件', name, input);
  const start = (): Promise<void> => {
    const file = input.files?.[0];
    // Without a file the test yields undefined and fails too. The name is lowered first, so
    // SHOP.VARNOBACKUP passes for .varnobackup. runSetupAction catches the throw and shows its
    // message.
    if (!file?.name.toLowerCase().endsWith(backupFileExtension)) {
      throw new SetupError(`请选择柏砚备份文件，文件名以 ${backupFileExtension} 结尾。`);
    }
    // Made once per press and outside the attempt, so an upload repeated after a refused token has
    // the same id.
    const requestId = randomUuid();
    return startSetupJob(async () => {
      const update = createSetupProgress(content);
      try {
        return await withFreshToken(() => uploadDatabaseBackup(file, requestId, update));
      } finally {
        // Needed after a failure above all: the form stays for another try and must not keep the
        // old bar.
        content.querySelector('.progress')?.remove();
      }
    });
  };
  content.append(label, actionButton('导入并进入柏砚', start, true));
}

/** Only this kind of request tells how much of the file has been sent. */
function uploadDatabaseBackup(file: File, requestId: string, update: ShowProgress): Promise<SetupJob> {
  const form = new FormData();
  form.set('request_id', requestId);
  form.set('file', file);
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('POST', setupAddress('import'));
    request.withCredentials = true;
    // Request headers can only be set between open and send.
    for (const [name, value] of Object.entries(setupHeaders())) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total, lengthComputable }) =>
      update('正在读取备份文件…', loaded, lengthComputable ? total : undefined);
    request.onerror = () => reject(new SetupError('备份文件没有传送完，请检查 U 盘后重试。'));
    request.onload = () => {
      // The load event comes for refusals too, and a throw inside this handler would not reject
      // the promise by itself.
      try {
        resolve(readReply(request));
      } catch (error) {
        reject(error);
      }
    };
    request.send(form);
  });
}

function readReply({ status, responseText }: XMLHttpRequest): SetupJob {
  let reply: SetupJob;
  try {
    reply = JSON.parse(responseText);
  } catch {
    throw new SetupError('文件读取未完成，请重试。');
  }
  if (status === 401) throw leaveToSignIn();
  if (status < 200 || status >= 300) throw refusalOf(reply, '备份文件没有导入，请重试。');
  return reply;
}
