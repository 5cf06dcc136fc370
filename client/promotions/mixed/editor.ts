import type { RuleEditorElement, RuleEditorRequest } from '../inner-services';
import { openPromotionRuleEditor } from '../rule-editor/editor';
import { createMixedTerms } from './terms';

/** Builds the editor of a mixed activity, and shows it. */
export function openMixedQuantityEditor(request: RuleEditorRequest): RuleEditorElement {
  return openPromotionRuleEditor(request, createMixedTerms);
}
