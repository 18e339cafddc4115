import type { SchoolRequest } from '../answers';

export interface FormPart {
  name: string;
  /** Present for files. */
  filename?: string;
  content: Buffer;
}

/** Returns the parts of a multipart form in their order, or none if the request has no such form. */
export function formParts({ headers, body }: SchoolRequest): FormPart[] {
  const boundary = /boundary="?([^";]+)/.exec(headers['content-type'] ?? '')?.[1];
  if (!boundary) return [];
  const pieces = body.toString('latin1').split(`--${boundary}`).slice(1, -1);
  return pieces.map((piece) => {
    const end = piece.indexOf('\r\n\r\n');
    const head = Buffer.from(piece.slice(0, end), 'latin1').toString();
    return {
      name: /\bname="([^"]*)"/.exec(head)?.[1] ?? '',
      filename: /\bfilename="([^"]*)"/.exec(head)?.[1],
      content: Buffer.from(piece.slice(end + 4, -2), 'latin1'),
    };
  });
}

/** Returns the text fields of a form, multipart or not. */
export function formFields(request: SchoolRequest): Record<string, string> {
  const parts = formParts(request);
  if (parts.length === 0) return Object.fromEntries(new URLSearchParams(request.body.toString()));
  return Object.fromEntries(parts.filter(({ filename }) => !filename).map((part) => [part.name, `${part.content}`]));
}
