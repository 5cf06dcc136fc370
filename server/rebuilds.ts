import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';

/** Tells the open pages of a developer that the program was built anew. */
export class Rebuilds {
  private readonly pages = new Set<ServerResponse>();

  addTo(app: FastifyInstance): void {
    app.get('/__rebuilt', (_request, reply) => {
      reply.hijack();
      const page = reply.raw;
      page.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' });
      page.write(':\n\n');
      this.pages.add(page);
      page.on('close', () => this.pages.delete(page));
    });
  }

  announce(): void {
    for (const page of this.pages) page.write('event: rebuilt\ndata: {}\n\n');
  }
}
