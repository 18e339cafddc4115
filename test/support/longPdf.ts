/** A PDF of so many pages, each with a big number and a page of text. */
export function longPdf(pages: number): Buffer {
  const words = Array.from(
    { length: 40 },
    (_, line) => `0 -16 Td (${line + 1}. The quick brown fox is late for class) Tj`,
  );
  const contents = (page: number): string => `BT /F 60 Tf 60 740 Td (${page}) Tj /F 12 Tf ${words.join('\n')} ET`;
  const numbers = Array.from({ length: pages }, (_, index) => index + 1);
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages}/Kids[${numbers.map((page) => `${2 + 2 * page} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...numbers.flatMap((page) => [
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<</Font<</F 3 0 R>>>>/Contents ${3 + 2 * page} 0 R>>`,
      `<</Length ${contents(page).length}>>stream\n${contents(page)}\nendstream`,
    ]),
  ];
  let file = '%PDF-1.4\n';
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`;
  return Buffer.from(`${file}${table}trailer<</Size ${size}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`);
}
