import type { FastifyInstance, FastifyRequest } from 'fastify';
import { type FeedbackLookup, type FeedbackReceipt, releasePaths } from '../../contract/release';
import { accountOf } from '../core/sign-ins';
import { Refusal } from '../requests/errors';
import type { Shop } from '../shop';

type Asked = FastifyRequest<{ Params: { requestId: string } }>;

/** Five photos and a film as Base64 text take 62. */
const largestFeedback = 64 * 1024 * 1024;

export function feedbackRoutes(app: FastifyInstance, { feedback }: Shop): void {
  app.register(async (scope) => {
    scope.removeContentTypeParser('application/json');
    // So much text isn't for the thread on which the tills are answered: it goes to the disk as it comes.
    scope.addContentTypeParser('application/json', (_, body, done) => done(null, body));
    scope.post(releasePaths.feedback, async (request): Promise<FeedbackReceipt> => {
      const sender = accountOf(request);
      if (Number(request.headers['content-length'] ?? 0) > largestFeedback)
        throw new Refusal(413, { detail: '照片和视频加起来太大，请减少后再提交。' });
      return feedback.receive(sender, request.raw, largestFeedback);
    });
  });

  app.get(
    `${releasePaths.feedbackByRequest}:requestId`,
    (request: Asked): FeedbackLookup => feedback.find(accountOf(request).id, request.params.requestId),
  );
}
