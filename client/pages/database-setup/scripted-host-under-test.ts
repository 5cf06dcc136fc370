/**
 * For tests: a reply of the store's computer whose body is there at once. Reading a real one takes time that the test's
 * clock knows nothing of.
 */
export function json(body: unknown, status = 200): Response {
  return Object.assign(Response.json(body, { status }), { json: async () => structuredClone(body) });
}

export const refusal = (status: number, code = '', message = ''): Response => json({ detail: message, code }, status);
