// @offered: this file.

/** Downloads of the host itself. Those of the client have engines of their own, so there is nothing to do here. */
export class HostDownload {
  private static instance: HostDownload | undefined;

  static getInstance(): HostDownload {
    return (this.instance ??= new HostDownload());
  }

  _downloadURL(_url: string): void {}
}
