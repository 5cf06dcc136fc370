/** Where the page comes from. `location` has no answer within a frame that was handed its page as text, as a preview is. */
export const siteOrigin = (): string => window.origin;
