// What happens when a page calls each method. A test fails if a method of the contract has no case here.
import { dataCases } from './cases/data';
import { sessionCases } from './cases/session';
import { systemCases } from './cases/system';
import type { Cases } from './cases/types';
import { windowCases } from './cases/windows';

export { programs } from './cases/surroundings';
export type { Case, Surroundings } from './cases/types';

export const cases: Cases = { ...windowCases, ...sessionCases, ...dataCases, ...systemCases };
