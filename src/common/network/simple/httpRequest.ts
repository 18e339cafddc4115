/** Stands in the list of the client's services; it has no operations yet. */
export class HttpRequest {}

export const httpRequest = new HttpRequest();
