/** What the server reads of a request with `json`: a copy of its own. */
export const received = (json: object | undefined) => json && JSON.parse(JSON.stringify(json));
