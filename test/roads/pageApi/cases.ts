// What happens when a page calls each method.
import { dataCases } from './cases/data';
import { sessionCases } from './cases/session';
import { systemCases } from './cases/system';
import type { AllCases } from './cases/types';
import { windowCases } from './cases/windows';

export { programs } from './cases/surroundings';
export type { Surroundings } from './cases/types';

/** This does not compile if a method of the contract has no case. */
export const cases: AllCases = { ...windowCases, ...sessionCases, ...dataCases, ...systemCases };
