import { cleanupObsoleteProgramCaches } from './cleanup';
import { answerMessage } from './messages';
import { prepareRelease } from './preparation';
import { answerRequest } from './routing';

declare const self: ServiceWorkerGlobalScope;

// A new release waits until no page uses the old one, or until the user applies it: pages never mix releases.
self.addEventListener('install', (event) => event.waitUntil(prepareRelease()));
self.addEventListener('activate', (event) => event.waitUntil(cleanupObsoleteProgramCaches()));
self.addEventListener('message', (event) => event.waitUntil(answerMessage(event)));
self.addEventListener('fetch', (event) => {
  const answer = answerRequest(event.request, (work) => event.waitUntil(work));
  if (answer) event.respondWith(answer);
});
