/*
 * Answers requests for the salary indices as of the shop's present time, and lists or adds an
 * account's salary adjustments. Both adjustment routes take the account id from the caller, not
 * from the body, so nobody names another account there.
 */
import type { FastifyInstance } from 'fastify';
import { payrollPaths, type SalaryAdjustment, type SalaryIndices } from '../../contract/payroll';
import { callerOf } from '../core/sign-ins';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { readAdjustment, SalaryAdjustments } from './salary-adjustments';

/** By how much prices and wages have risen, and what an account has made of it. */
export function salaryRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(payrollPaths.indices, (): SalaryIndices => shop.salaryIndices.read(shop.now()));

  app.get(payrollPaths.adjustments, (request): { items: SalaryAdjustment[] } => ({
    items: new SalaryAdjustments(shop.db, callerOf(request).accountId).all(),
  }));

  app.post(payrollPaths.adjustments, (request, reply): SalaryAdjustment => {
    const adjustment = readAdjustment(fieldsOf(request.body));
    // Fastify would answer 200 by itself; 201 says that something was added.
    reply.status(201);
    return new SalaryAdjustments(shop.db, callerOf(request).accountId).add(adjustment);
  });
}
