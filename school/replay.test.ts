/*
 * Checks for each recording that its chat runs in order of time and ends before the class's video
 * does, and that each question follows the line that asks it.
 */
import { expect, it } from 'vitest';
import { videos } from './media/videos';
import { recordings } from './recordings';
import { replays } from './replay';

it.each(Object.entries(recordings))('what was said and asked in %s lies within its video', (_kind, recording) => {
  const { chat, questions } = replays[recording.lessonId]!;
  const inClass = recording.rooms.find(({ liveStage }) => liveStage === 1)!;
  const times = chat.map(({ second }) => second);
  // `sort` works in place, so a copy is sorted. `findLast` below relies on this order.
  expect(times).toEqual([...times].sort((a, b) => a - b));
  expect(times.at(-1)).toBeLessThan(videos[inClass.video].seconds);
  for (const { from, to, labels, right } of questions) {
    expect(to).toBeGreaterThan(from);
    // The teacher has asked the question in the chat by then.
    expect(chat.findLast(({ second }) => second <= from)).toMatchObject({
      who: 'lin',
      text: expect.stringMatching(/A .*B .*C /) as string,
    });
    expect(labels.split(',')).toEqual(expect.arrayContaining(right.split(',')));
  }
});
