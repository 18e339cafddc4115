// Ten copies of the mixed-room lesson, whose videos load slowly.
import { type Answer, matches, type SchoolRequest } from '@school/answers';
import { recordings } from '@school/recordings';
import type { School } from '@school/server';
import { services } from '@school/services';

const { lessonId: original } = recordings.mixedRoom;

/**
 * The ids run from 9001 to 9010 and have to fit the pattern `ofCopy` below, by which requests for
 * a copy are recognized.
 */
export const tenLessons = Array.from({ length: 10 }, (_, n) => ({ lessonId: 9001 + n, title: `第${n + 1}次练习` }));

/** The connection breaks in the middle of each segment with this number. */
const BREAKS_EACH = 20;

/** The whole file, or the rest of it if the request asks for that. */
function partOf({ headers, body }: Answer, { headers: { range = '0' } }: SchoolRequest): Answer {
  const whole = body as Buffer;
  // A header `bytes=1000-` gives 1000. Without a range the default gives 0.
  const first = Number(/\d+/.exec(range));
  // For 1000 of 5000 bytes this is `bytes 1000-4999/5000`, sent with status 206. For 0 it stays 0,
  // which adds no header and leaves the status at 200.
  const part = first && { 'content-range': `bytes ${first}-${whole.length - 1}/${whole.length}` };
  return { status: part ? 206 : 200, headers: { ...headers, etag: '"1"', ...part }, body: whole.subarray(first) };
}

interface Row {
  lessonInfo: { lessonId: number };
}

export function addTenLessons(school: School, segmentDelayMs: () => number): void {
  // Asks the list of services directly, so the answers added below can build on the usual ones
  // without calling themselves.
  const answerOf = async (request: SchoolRequest) => services.find((route) => matches(route, request))!.answer(request);

  school.answer('/frontcourse/pc/course/videolist', async (request) => {
    const answer = await answerOf(request);
    const { data } = answer.body as { data: { lessonVideoList: Row[] } };
    const row = data.lessonVideoList.find(({ lessonInfo }) => lessonInfo.lessonId === original)!;
    const lessonVideoList = tenLessons.map(({ lessonId, title: lessonTitle }) => ({
      ...row,
      lessonInfo: { ...row.lessonInfo, lessonId, lessonTitle },
    }));
    return { body: { errNo: 0, data: { lessonVideoList } } };
  });

  const ofCopy = /\blessonId=90\d\d\b/;
  const asked = ({ url, body }: SchoolRequest): boolean => ofCopy.test(url) || ofCopy.test(String(body));
  // The services know only the original lesson, so its id replaces the copy's in both the query
  // and the body.
  school.answer(asked, (request) =>
    answerOf({
      ...request,
      query: { ...request.query, lessonId: String(original) },
      body: Buffer.from(String(request.body).replace(ofCopy, `lessonId=${original}`)),
    }),
  );

  let count = 0;
  // The count runs over the requests of all lessons together, resumed ones included, so every
  // twentieth answer is cut, whichever segment it carries.
  school.answer(/adding-\d+\.ts/, async (request) => ({
    ...partOf(await answerOf(request), request),
    delayMs: segmentDelayMs(),
    cut: ++count % BREAKS_EACH === 0,
  }));
}
