import type { Plugin } from 'vitest/config';

let runsOnce = false;

/**
 * Each file of page tests has a page of its own, which loads hundreds of modules. While nobody changes them, the browser
 * need not ask about each one again. What a test puts in a module's place doesn't come from here.
 */
export const keepModules: Plugin = {
  name: 'keep-modules',
  configureVitest({ vitest }) {
    runsOnce = !vitest.config.watch;
  },
  configureServer({ middlewares }) {
    middlewares.use((_request, response, next) => {
      const setHeader = response.setHeader.bind(response);
      response.setHeader = (name, value) =>
        setHeader(name, runsOnce && name === 'Cache-Control' && value === 'no-cache' ? 'max-age=3600' : value);
      next();
    });
  },
};
