/**
 * The lease itself is no good, and nothing may rest on it. Whatever else keeps one from being verified, such as a line that
 * drops, says nothing: then the last one counts.
 */
export class LeaseRefusal extends Error {}
