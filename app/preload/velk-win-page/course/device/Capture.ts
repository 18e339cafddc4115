/**
 * Holds at most one stream. If the page is left or another device is chosen while a stream is still opening, that
 * stream is released as soon as it has opened.
 */
export class Capture {
  private request = 0;
  private stream?: MediaStream;

  async open(constraints: MediaStreamConstraints): Promise<MediaStream> {
    this.close();
    const { request } = this;
    const stream = await navigator.mediaDevices.getUserMedia(constraints);
    if (request !== this.request) {
      release(stream);
      throw new DOMException('closed meanwhile', 'AbortError');
    }
    return (this.stream = stream);
  }

  close(): void {
    this.request++;
    if (this.stream) release(this.stream);
    this.stream = undefined;
  }
}

const release = (stream: MediaStream): void => stream.getTracks().forEach((track) => track.stop());
