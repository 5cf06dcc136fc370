/*
 * Serves one fixed page for the links of invented offers. demoPageOf builds those links and the
 * route answers them, both from the same address, so they stay in step.
 */
import type { FastifyInstance } from 'fastify';
import { crawlerPaths } from '../../../contract/crawlers';

const address = crawlerPaths.demoWebsites;

/** Where an invented offer leads: no real article stands behind it. */
export const demoPageOf = (supplier: string, code: string): string => `${address}/${supplier}/${code}`;

const page = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>演示数据</title>
<body style="font: 1.1rem/1.6 system-ui, sans-serif; max-width: 32rem; margin: 20vh auto; padding: 0 1.5rem">
<h1>演示数据</h1>
<p>这里本来会打开供应商网站上的页面。当前报价由本店商品推算，没有对应的真实页面。</p>
`;

export function demoPageRoutes(app: FastifyInstance): void {
  // The wildcard takes any supplier and code, and nothing of the address is repeated in the page.
  app.get(`${address}/*`, (_request, reply) => reply.type('text/html; charset=utf-8').send(page));
}
