/*
 * Sends the form for a new category to the shop and then has the list read again. Each submission
 * is compared with the last one that got no answer, so that pressing the button again after a
 * broken connection repeats that request under its old id. The kept request is dropped on success
 * and on a refusal, since the outcome is known in both cases.
 */
import { type CategoryCreateRequest, type CategoryReply, catalogPaths } from '../../../contract/catalog';
import { $ } from '../../core/dom';
import { reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { isRefusal, sendChange } from '../settings-changes/send';
import { loadCatalogFoundation, noDatabase, refreshCreation } from './list';

/** A creation without an answer may have been made: the same again has the same id, and makes no second category. */
let unanswered: CategoryCreateRequest | null = null;

/**
 * The id is left out because readForm draws a new one each time: with it, two equal forms would
 * never match.
 */
const contentOf = ({ request_id: _id, ...content }: CategoryCreateRequest): string => JSON.stringify(content);

function readForm(form: HTMLFormElement, resource_id: string): CategoryCreateRequest {
  const fields = new FormData(form);
  const text = (name: string): string => String(fields.get(name) ?? '').trim();
  const profit = text('default_profit_percent');
  // The tax rate goes out in whole hundredths of a percent: "10.5" becomes 1050. An empty rate
  // becomes NaN and not 0, so that it can't pass for a tax-free category; the submission stops on
  // it.
  const request: CategoryCreateRequest = {
    resource_id,
    request_id: newRequestId(),
    parent_id: text('parent_id') || null,
    name: text('name'),
    tax_rate_bp: Math.round((text('tax_rate_percent') ? Number(text('tax_rate_percent')) : Number.NaN) * 100),
    default_unit: text('default_unit') || '件',
    default_profit_percent: profit ? Number(profit) : null,
    active: true,
  };
  return unanswered && contentOf(unanswered) === contentOf(request) ? unanswered : request;
}

export async function submitCatalogCategoryCreate(event: Event): Promise<void> {
  event.preventDefault();
  const form = $<HTMLFormElement>('#catalogCategoryForm');
  if (!form) return;
  const resource = services.catalogFoundationResource();
  if (!resource) {
    services.notice(noDatabase, true);
    return;
  }
  const request = readForm(form, String(resource.id));
  if (!Number.isFinite(request.tax_rate_bp)) {
    services.notice('请选择税率。', true);
    return;
  }
  const submit = form.querySelector<HTMLButtonElement>('[type="submit"]');
  setWorking(submit, true);
  // Kept before the request leaves, so that a failure other than a refusal still finds it here.
  unanswered = request;
  try {
    await sendChange<CategoryReply>('POST', catalogPaths.categories, request);
    unanswered = null;
    form.reset();
    const block = $<HTMLDetailsElement>('#catalogCategoryCreate');
    if (block) block.open = false;
    services.notice(`分类“${request.name}”已新增`);
    window.dispatchEvent(new Event('varno:category-list-changed'));
    await loadCatalogFoundation();
  } catch (error) {
    if (isRefusal(error)) unanswered = null;
    const next = unanswered ? '，不知道分类是否已新增。请再点一次“新增分类”核对，不会重复新增。' : '。';
    services.notice(reasonOf(error) + next, true);
  } finally {
    // refreshCreation comes second, so that its rule on whether the button can be pressed has the
    // last word.
    setWorking(submit, false);
    refreshCreation();
  }
}
