// The process entry.
import { boot } from './boot';

boot((setUp) => setUp());
