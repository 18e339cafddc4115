import type { Answer, SchoolRequest } from '../answers';

/** One route of a service. Without a host it answers for all hosts. */
export interface Route {
  host?: string;
  method: string;
  path: string | RegExp;
  answer(request: SchoolRequest): Answer | Promise<Answer>;
}
