import { page } from './page';

/** Whose labels these are. The staff's own page names the person who is signed in there. */
export function accountContext(): Record<string, unknown> {
  const context = window.VarnoEmployeeLabels ? window.VarnoEmployeeLabels.context() : window.labelAccountContext?.();
  return { ...context };
}

export const currentContextKey = (): string => JSON.stringify(accountContext());

/** Empty while none is known. */
export function labelDatabase(): string {
  const known = page.scope?.resource_id || accountContext().resource_id;
  return typeof known === 'string' ? known : '';
}

/** Whether what is being done still belongs to the page that began it. */
export function holdPage(): () => boolean {
  const { generation } = page;
  return () => generation === page.generation && currentContextKey() === page.contextKey;
}
