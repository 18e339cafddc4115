// Before the first road: the build is that of the present sources.
import { build } from '../../tools/build.mjs';

export async function setup() {
  await build();
}
