/*
 * Loads what the warning form may offer and rebuilds its countries and issues from that, keeping
 * the user's choices. The answer is stored on `riskPage`, and the server's clock is taken before
 * the date limits are worked out against today.
 */
import { type ProductRiskConfig, productRiskPaths } from '../../../contract/product-risk';
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { limitDates } from './date-limits';
import { bridge, riskPage, takeClock } from './page';

/**
 * Changes neither the form nor `riskPage` by itself; that is left to `loadConfiguration`.
 */
export const readConfiguration = (): Promise<ProductRiskConfig> =>
  bridge().api<ProductRiskConfig>(productRiskPaths.config);

/** What the form offers, the text to agree to, and the server's clock. */
export async function loadConfiguration(): Promise<void> {
  const config = await readConfiguration();
  riskPage.config = config;
  takeClock(config);
  limitDates();
  $('#productRiskWarningText')?.replaceChildren(config.warning);
  offerCountries(config);
  offerIssues(config);
}

/** What was chosen before stays chosen: the form may be half filled in. */
function offerCountries({ country_options }: ProductRiskConfig): void {
  const choice = $<HTMLSelectElement>('#productRiskForm [name="country"]');
  if (!choice) return;
  // Read before the options are replaced, since the selection goes with them.
  const chosen = choice.value;
  const options = country_options.map(({ value, label }) => html`<option value="${value}">${label}</option>`);
  setHtml(choice, html`<option value="">不填写</option>${options}`);
  // A country that is no longer offered falls back to the empty option.
  choice.value = country_options.some(({ value }) => value === chosen) ? chosen : '';
}

/**
 * The boxes themselves are the only record of what is ticked; the filing is read from them too.
 */
export const tickedIssues = (): string[] =>
  [...document.querySelectorAll<HTMLInputElement>('#productRiskIssueOptions input:checked')].map(({ value }) => value);

function offerIssues({ issue_options }: ProductRiskConfig): void {
  // Has to be read before `setHtml` throws the old boxes away. An issue that is no longer offered
  // loses its tick.
  const ticked = tickedIssues();
  const ticks = issue_options.map(
    (issue) =>
      html`<label class="tick"><input type="checkbox" value="${issue}"${ticked.includes(issue) && html` checked`}><i>${rawHtml(icon('check'))}</i>${issue}</label>`,
  );
  setHtml($('#productRiskIssueOptions'), html`${ticks}`);
}
