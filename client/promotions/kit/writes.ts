import {
  type PromotionContent,
  type PromotionDeletion,
  type PromotionRule,
  type PromotionRuleRequest,
  type PromotionWriteScope,
  promotionPaths,
} from '../../../contract/promotions';
import type { Id } from '../../../contract/values';
import { errorStatus } from '../../core/requests/error';
import { withDoubt } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';
import { randomUuid } from '../../core/values/random-uuid';
import { currentPromotionScope, promotionAccess } from '../access';
import { promotionLists } from '../lists';
import { activityRules } from './activities';

/** What the user has filled in. */
export type ActivityInput = PromotionContent &
  Pick<PromotionRuleRequest, 'name' | 'starts_on' | 'ends_on' | 'weekdays'>;

/** With these the shop says that it has looked at a request and not done it. After any other failure it may have. */
const refusals = [400, 404, 409, 422];

/** Whoever shows activities reads them anew. */
const announce = (scope: PromotionWriteScope): boolean =>
  window.dispatchEvent(new CustomEvent('promotions-saved', { detail: { ...scope } }));

/**
 * What one editor writes of its activity. However often the user presses, and whatever answer is lost, there is one
 * activity in the end, as it was filled in last.
 */
export class ActivityWrites {
  readonly #scope: PromotionWriteScope;
  readonly #isSameShop = holdPlace();
  #rule: PromotionRule | undefined;
  /** Of all its rules, as the user saw them. */
  #revisions: Record<Id, number> = {};
  #last: PromotionRuleRequest | null = null;
  #isLastUnanswered = false;

  /** The last write was refused or not answered: what is known of the shop's activities may be out of date. */
  hasFailed = false;

  constructor(scope: PromotionWriteScope, rule: PromotionRule | undefined) {
    this.#scope = { resource_id: scope.resource_id, database_fingerprint: scope.database_fingerprint };
    if (rule) this.#take(rule);
  }

  /** Undefined for an activity that isn't known to be stored. */
  get ruleId(): Id | undefined {
    return this.#rule?.id;
  }

  async save(input: ActivityInput): Promise<void> {
    let request = this.#requestFor(input);
    if (this.#isLastUnanswered && request !== this.#last) {
      await this.#learnOutcome();
      request = this.#requestFor(input);
    }
    await this.#store(request);
    announce(this.#scope);
  }

  async delete(): Promise<void> {
    if (this.#isLastUnanswered) await this.#learnOutcome();
    const deletion: PromotionDeletion = { ...this.#scope, expected_revisions: this.#revisions };
    try {
      await this.#write('DELETE', this.#path(), deletion);
    } catch (error) {
      // It is gone: by an earlier press whose answer was lost, or by somebody else.
      if (errorStatus(error) !== 404) throw error;
      this.hasFailed = false;
    }
    services.notice('活动已删除');
    announce(this.#scope);
  }

  /** The same as before while nothing has changed: the shop knows it by its id, and does it once. */
  #requestFor(input: ActivityInput): PromotionRuleRequest {
    const { revision } = this.#rule ?? {};
    const held = revision === undefined ? {} : { expected_revision: revision, expected_revisions: this.#revisions };
    const request = { ...input, ...this.#scope, ...held, request_id: this.#last?.request_id ?? '' };
    if (this.#last && JSON.stringify(request) === JSON.stringify(this.#last)) return this.#last;
    return { ...request, request_id: randomUuid() };
  }

  async #store(request: PromotionRuleRequest): Promise<PromotionRule> {
    this.#last = request;
    this.#isLastUnanswered = false;
    try {
      return await this.#write<PromotionRule>(this.#rule ? 'PUT' : 'POST', this.#path(), request);
    } catch (error) {
      this.#isLastUnanswered = !refusals.includes(errorStatus(error));
      throw error;
    }
  }

  /** Asks once more for what nobody answered, so that what was changed since changes it and doesn't stand beside it. */
  async #learnOutcome(): Promise<void> {
    if (!this.#last) return;
    let stored: PromotionRule;
    try {
      stored = await this.#store(this.#last);
    } catch (error) {
      if (this.#isLastUnanswered) throw error;
      return;
    }
    this.#isLastUnanswered = true;
    await services.loadPromotionDirectory({ force: true });
    const rule = promotionLists.rules.find(({ id }) => id === stored.id);
    if (!rule) throw new Error(promotionAccess.failure || '门店的活动没有读取成功，请再试一次');
    this.#take(rule);
    this.#isLastUnanswered = false;
  }

  #take(rule: PromotionRule): void {
    this.#rule = rule;
    this.#revisions = Object.fromEntries(activityRules(rule).map(({ id, revision }) => [id, revision]));
  }

  #path(): string {
    return this.#rule ? `${promotionPaths.rules}/${encodeURIComponent(this.#rule.id)}` : promotionPaths.rules;
  }

  async #write<Reply>(method: string, path: string, body: object): Promise<Reply> {
    if (!this.#isSameShop()) throw new Error('门店或账号已切换，请关闭后重新打开活动');
    // Whoever asks through the bridge has the outcome told in a toast.
    const { api } = window.LumatraAppBridge ?? services;
    this.hasFailed = true;
    const reply = await api<Reply>(path, {
      method,
      json: body,
      productSaveScopeKey: currentPromotionScope(),
      preserveDatabaseSessionOnForbidden: true,
    }).catch((error: unknown) => {
      throw withDoubt(error);
    });
    this.hasFailed = false;
    return reply;
  }
}
