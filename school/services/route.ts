import type { Answer, SchoolRequest } from '../answers';

/** One line of a service's table. Without a host it answers under every name. */
export interface Route {
  host?: string;
  method: string;
  path: string | RegExp;
  answer(request: SchoolRequest): Answer | Promise<Answer>;
}
