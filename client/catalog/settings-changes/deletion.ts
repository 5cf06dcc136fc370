/*
 * Adds a delete button to the form of a category or unit and carries the deletion through. A press
 * reads the target, has both warnings confirmed, and only then makes the request or takes up the
 * kept one. `kept` holds requests whose outcome is unknown, by target key. An answer of
 * completion, a refusal or a missing item removes the entry, while any other failure leaves it for
 * the next press.
 */
import { type CatalogDeleteReply, catalogPaths } from '../../../contract/catalog';
import { isRecord } from '../../core/json-record';
import { ApiError, errorMessage, errorStatus } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import type { CatalogDeleteBinding, CatalogDeleteTarget } from '../services';
import { confirmDeletion, deletionQuestion } from './deletion-question';
import { isRefusal, sendChange } from './send';

type Kind = CatalogDeleteBinding['kind'];

interface DeleteRequest {
  path: string;
  body: Record<string, unknown>;
}

const words: Record<Kind, string> = { unit: '单位', category: '分类' };
const gone = [404, 405];

/** Sent without an answer: sent again, they delete nothing twice. */
const kept = new Map<string, DeleteRequest>();

/**
 * A kept request goes out again unchanged and the payload of the new press isn't looked at. The
 * key therefore has to change whenever the payload does.
 */
function requestFor(kind: Kind, { key, payload }: CatalogDeleteTarget): DeleteRequest {
  const known = kept.get(key);
  if (known) return known;
  const id = kind === 'unit' ? 'operation_id' : 'request_id';
  const request = {
    path: kind === 'unit' ? catalogPaths.unitsDelete : catalogPaths.categoriesDelete,
    body: { [id]: newRequestId(), ...payload },
  };
  kept.set(key, request);
  return request;
}

async function send({ path, body }: DeleteRequest): Promise<CatalogDeleteReply> {
  const reply = await sendChange<unknown>('POST', path, body);
  if (isRecord(reply) && reply.status === 'completed') return { status: 'completed' };
  const message = isRecord(reply) && typeof reply.message === 'string' ? reply.message : '删除没有完成';
  // Status 0 is no refusal, so an answer without "completed" leaves the request kept and the
  // outcome is reported as unconfirmed.
  throw new ApiError(0, { message });
}

/** Adds the button that deletes what the form is editing. */
export function bindDeletion(binding: CatalogDeleteBinding): HTMLButtonElement | undefined {
  const { form, kind } = binding;
  if (!form) return undefined;
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'key bare catalog-delete';
  button.dataset.catalogDelete = kind;
  button.textContent = `删除${words[kind]}`;
  form.append(button);
  let isRunning = false;
  button.addEventListener('click', async () => {
    if (isRunning) return;
    const target = binding.read();
    if (!target?.current()) {
      binding.status.textContent = '请先核对当前资料或完成原保存，再删除';
      return;
    }
    isRunning = true;
    binding.setBusy(true);
    button.disabled = true;
    try {
      await remove(binding, target);
    } finally {
      isRunning = false;
      button.disabled = false;
      binding.setBusy(false);
    }
  });
  return button;
}

async function remove({ kind, status, complete }: CatalogDeleteBinding, target: CatalogDeleteTarget): Promise<void> {
  const { key, name } = target;
  const tell = (text: string): void => {
    // Says nothing once the form shows something else, where the message would speak of the wrong
    // item.
    if (target.current()) status.textContent = text;
  };
  try {
    const isWanted = await confirmDeletion(deletionQuestion(key, words[kind], name), { isCurrent: target.current });
    // Left before requestFor, so a deletion that is declined sends and keeps nothing.
    if (!isWanted || !target.current()) return;
    const request = requestFor(kind, target);
    tell(`正在删除${words[kind]}…`);
    const reply = await send(request);
    // Dropped before the target is checked: the deletion is done, even if the form has moved on.
    kept.delete(key);
    if (!target.current()) return;
    tell(`${words[kind]}已删除`);
    // A rejection is caught here, because the outer catch would say that nothing was deleted.
    await Promise.resolve(complete(reply)).catch(() => {
      status.textContent = `${words[kind]}已删除，请重新打开查看最新列表`;
    });
  } catch (error) {
    const code = errorStatus(error);
    // Must come before the messages, which tell an unknown outcome from a failed one by whether
    // the request is still kept. 405 is named in `gone` because isRefusal doesn't cover it.
    if (isRefusal(error) || gone.includes(code)) kept.delete(key);
    if (gone.includes(code)) tell(`这个${words[kind]}已经不在了，请刷新列表。`);
    else if (kept.has(key)) tell(`删除结果尚未确认：${reasonOf(error)}。请再点一次删除来核对。`);
    else tell(`未删除：${errorMessage(error)}`);
  }
}
