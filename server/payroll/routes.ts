/*
 * Serves the payroll endpoints by tying each request to the caller's account, checking its body
 * and passing it on to the stored employees and periods. Creations run in two steps: the record is
 * made or found again, and then the sent content is applied to it. That way a repeated send ends
 * with what was sent last. The salary routes are registered along with these.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  type PayrollCreation,
  type PayrollEmployee,
  type PayrollPeriod,
  type PayrollPeriodRow,
  payrollPaths,
} from '../../contract/payroll';
import type { Id } from '../../contract/values';
import { callerOf } from '../core/sign-ins';
import { writeOnce } from '../requests/idempotency';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { Employees, readEmployee } from './employees';
import { Periods } from './periods';
import { salaryRoutes } from './salary';
import { readSettlement } from './settling';

/**
 * The id is an employee's under the employees path and a period's under the periods path.
 */
type OfItem = { Params: { id: Id } };

/** Whom each account pays, and what they were paid. */
export function payrollRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;
  // Made anew for every request, since the account belongs to the caller. An id from another
  // account is therefore not found.
  const employeesOf = (request: FastifyRequest): Employees => new Employees(db, callerOf(request).accountId);
  const periodsOf = (request: FastifyRequest): Periods => new Periods(db, callerOf(request).accountId);
  const employee = `${payrollPaths.employees}/:id`;
  const period = `${payrollPaths.periods}/:id`;

  /** What a creation has made before its answer was lost is found again. */
  const createOnce = (request: FastifyRequest, create: () => Id): Id => {
    // The satisfies makes the compiler check the field's name against the contract.
    const id = fieldsOf(request.body).optionalText('request_id' satisfies keyof PayrollCreation, { max: 100 });
    const { accountId } = callerOf(request);
    // The id counts together with the account and the URL, so the same id sent for another
    // employee's periods is another request. Without an id the creation runs directly, and
    // recognising a repeat is left to it.
    return id ? writeOnce(db, { id, accountId, request: request.url }, create) : create();
  };

  app.get(payrollPaths.employees, (request): { items: PayrollEmployee[] } => ({
    items: employeesOf(request).active(),
  }));

  app.post(payrollPaths.employees, (request, reply): PayrollEmployee => {
    const employees = employeesOf(request);
    // Read before anything is written, so a refused body leaves no employee behind.
    const input = readEmployee(fieldsOf(request.body));
    const id = createOnce(request, () => employees.add(input, shop.now()).id);
    reply.status(201);
    // For a repeat, createOnce gives the earlier id and this puts the newest input on it.
    return employees.change(id, input);
  });

  app.put<OfItem>(
    employee,
    (request): PayrollEmployee => employeesOf(request).change(request.params.id, readEmployee(fieldsOf(request.body))),
  );

  app.delete<OfItem>(employee, (request, reply): FastifyReply => {
    employeesOf(request).deactivate(request.params.id);
    return reply.status(204).send();
  });

  app.get<OfItem>(`${employee}/periods`, (request): { items: PayrollPeriodRow[] } => ({
    items: periodsOf(request).of(employeesOf(request).find(request.params.id)),
  }));

  app.post<OfItem>(`${employee}/periods`, (request, reply): { id: Id } => {
    const paid = employeesOf(request).find(request.params.id);
    const fields = fieldsOf(request.body);
    // The wage is checked against the stored employee, not against what the body says of them.
    const result = readSettlement(fields, paid);
    const finalize = fields.flag('finalize');
    const periods = periodsOf(request);
    const id = createOnce(request, () => periods.add(paid, result, finalize, shop.now()));
    // Has an effect when the id was found again: a draft takes the new content or is completed,
    // and a final period with other content is refused. For a period just added it repeats the
    // same values.
    periods.change(id, paid, result, finalize, shop.now());
    reply.status(201);
    return { id };
  });

  app.get<OfItem>(period, (request): PayrollPeriod => periodsOf(request).find(request.params.id));

  app.put<OfItem>(period, (request): { id: Id } => {
    const { id } = request.params;
    const periods = periodsOf(request);
    // The employee comes from the stored period, so a body can't move a wage to somebody else.
    const paid = employeesOf(request).find(periods.find(id).employee_id);
    const fields = fieldsOf(request.body);
    periods.change(id, paid, readSettlement(fields, paid), fields.flag('finalize'), shop.now());
    return { id };
  });

  salaryRoutes(app, shop);
}
