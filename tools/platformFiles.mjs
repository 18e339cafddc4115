// The offline page can be published as a module on the school's front-end platform. These files describe it there; the
// client reads none of them.
import { createHash } from 'node:crypto';
import { lookup } from 'mime-types';

/** Runs on the platform's server: `node recalc-md5.mjs DESCRIPTION ROOT`, where ROOT is the folder that it serves. */
async function recalcMd5() {
  const [{ readFile, writeFile }, { createHash }] = await Promise.all([
    import('node:fs/promises'),
    import('node:crypto'),
  ]);
  const [file, root] = process.argv.slice(2);
  const description = JSON.parse(await readFile(file, 'utf8'));
  for (const resource of description.pages.flatMap((page) => page.resourceList)) {
    if (!resource.hash || !resource.url.includes(`/${description.module}/`)) continue;
    const served = await readFile(root + new URL(resource.url, 'https://host').pathname);
    resource.hash = createHash('md5').update(served).digest('hex').slice(0, 8);
  }
  await writeFile(file, JSON.stringify(description));
}

/** Makes the files for a built application with one page. */
export function platformFiles(module, built) {
  const { contents } = built.find(({ name }) => name === 'index.html');
  const html = `index-${createHash('md5').update(contents).digest('hex').slice(0, 8)}-hycache.html`;
  const resourceList = built
    .map(({ name }) => (name === 'index.html' ? html : name))
    .map((path) => ({ url: `./${path}`, path, mime: lookup(path) }));
  const description = {
    ...{ route_platform: [], host: '/', path_perfix: 'static/hy/', module, hash: String(Date.now()) },
    ...{ platforms: [], is4gLoad: false, pages: [{ key: 'index', html, cache: false, resourceList: [] }] },
  };
  return [
    { name: html, contents },
    { name: 'mapper.json', contents: JSON.stringify({ module, type: 'static', resourceList }) },
    { name: `${module}.json`, contents: JSON.stringify(description) },
    { name: 'recalc-md5.mjs', contents: `await (${recalcMd5})();\n` },
  ];
}
