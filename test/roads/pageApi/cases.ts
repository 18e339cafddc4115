// What becomes of each method when a page calls it. A method of the contract without its case fails the table.
import { dataCases } from './cases/data';
import { sessionCases } from './cases/session';
import { systemCases } from './cases/system';
import type { Cases } from './cases/types';
import { windowCases } from './cases/windows';

export { programs } from './cases/surroundings';
export type { Case, Surroundings } from './cases/types';

export const cases: Cases = { ...windowCases, ...sessionCases, ...dataCases, ...systemCases };
