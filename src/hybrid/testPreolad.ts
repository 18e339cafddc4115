/** Marks the pages of a client that runs from its core package folder. */
export default function markPage(page: Window): void {
  Object.assign(page, { ____test____: '1' });
}
