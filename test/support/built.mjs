// Runs once before all roads: builds whatever has changed.
import { build } from '../../tools/build.mjs';

export async function setup() {
  await build();
}
