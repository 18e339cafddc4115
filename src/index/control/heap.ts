/** Bytes that this process's objects and buffers take once its garbage is collected. */
export async function heapInUse(): Promise<number> {
  const { Session } = await import('node:inspector/promises');
  // A session inside the process: it opens no port.
  const session = new Session();
  session.connect();
  try {
    await session.post('HeapProfiler.collectGarbage');
  } finally {
    // Not from inside the session's own answer.
    setImmediate(() => session.disconnect());
  }
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}
