/** The phone app and the desktop shell leave addresses of others to the system's browser; their own page stays. */
export function openOutsideAddresses(): void {
  window.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    if (!link?.href.startsWith('http') || link.origin === location.origin || event.defaultPrevented) return;
    event.preventDefault();
    window.open(link.href, '_blank', 'noopener');
  });
}
