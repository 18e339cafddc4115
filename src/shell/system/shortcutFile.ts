// Writes shortcuts for Windows: files that start a program. Windows' own scripts could write them, too, but they are
// restricted on many computers. The format is published as "MS-SHLLINK".

interface Shortcut {
  /** Full path of the program, on a drive. */
  program: string;
  args: readonly string[];
  /** An icon file. Without it, the shortcut shows the program's icon. */
  icon?: string;
}

const words = (...values: number[]): Buffer => {
  const bytes = Buffer.alloc(2 * values.length);
  values.forEach((value, index) => bytes.writeUInt16LE(value, 2 * index));
  return bytes;
};
const wide = (text: string): Buffer => Buffer.from(text, 'utf16le');

/** The format puts the length of most parts in front of them. Some lengths include these two bytes. */
const sized = (part: Buffer): Buffer => Buffer.concat([words(part.length + 2), part]);
const text = (value: string): Buffer => Buffer.concat([words(value.length), wide(value)]);

/** The way to a program begins with "This PC" and a drive. After each kind come the data that belong to it. */
const KIND = { top: 0x1f, drive: 0x2f, folder: 0x31, file: 0x32 };
const COMPUTER = Buffer.from([KIND.top, ...Buffer.from('50e04fd020ea3a6910a2d808002b30309d', 'hex')]);
const drive = (name: string): Buffer => Buffer.from([KIND.drive, ...Buffer.from(`${name}\\`.padEnd(22, '\0'))]);

/** Describes a folder or a file on the way. Its size and times may be 0, since Windows looks them up. */
function step(name: string, isFile: boolean): Buffer {
  const [kind, attributes] = isFile ? [KIND.file, 0x20] : [KIND.folder, 0x10];
  // Only very old programs read this name, which has no place for other letters. Zeros end it, and make its length even.
  const plain = name.replace(/[^ -~]/g, '_').padEnd(name.length + 2 - (name.length % 2), '\0');
  const short = Buffer.concat([words(kind, 0, 0, 0, 0, attributes), Buffer.from(plain)]);
  // The whole name follows in a part of its own, between the part's mark and the place where the part begins.
  const [version, mark, times, nameAt] = [3, [4, 0xbeef], [0, 0, 0, 0], 20];
  const long = [words(version, ...mark, ...times, nameAt, 0), wide(`${name}\0`), words(short.length + 2)];
  return Buffer.concat([short, sized(Buffer.concat(long))]);
}

const IDENTITY = Buffer.from('4c0000000114020000000000c000000000000046', 'hex');
/** What the file contains: the way to the program, its arguments, an icon, and all texts in UTF-16. */
const HAS = { target: 1, args: 0x20, icon: 0x40, wideTexts: 0x80 };
/** The program's console window opens minimised, and nothing flashes up. */
const MINIMISED = 7;

/** Arguments must not contain quotes, and Windows allows none in paths. */
export function shortcutFile({ program, args, icon }: Shortcut): Buffer {
  const [root, ...names] = program.split('\\');
  const steps = names.map((name, index) => step(name, index === names.length - 1));
  const way = [COMPUTER, drive(root), ...steps].map(sized);
  const header = Buffer.alloc(76);
  IDENTITY.copy(header);
  header.writeUInt32LE(HAS.target | HAS.args | HAS.wideTexts | (icon ? HAS.icon : 0), 20);
  header.writeUInt32LE(MINIMISED, 60);
  const list = Buffer.concat([...way, words(0)]);
  return Buffer.concat([
    header,
    words(list.length),
    list,
    text(args.map((word) => `"${word}"`).join(' ')),
    ...(icon ? [text(icon)] : []),
    Buffer.alloc(4),
  ]);
}

const PNG = Buffer.from('\x89PNG\r\n', 'latin1');

/** Returns an icon file, which Windows needs for a shortcut, with this picture. Only PNG pictures can be in one. */
export function iconFile(picture: Buffer): Buffer | undefined {
  if (!picture.subarray(0, PNG.length).equals(PNG)) return undefined;
  // 0 stands for 256 and more.
  const [width, height] = [16, 20].map((at) => picture.readUInt32BE(at)).map((length) => (length < 256 ? length : 0));
  const [isIcon, pictures, planes, bits, start] = [1, 1, 1, 32, 22];
  const size = Buffer.alloc(4);
  size.writeUInt32LE(picture.length);
  const entry = [Buffer.from([width, height, 0, 0]), words(planes, bits), size, words(start, 0)];
  return Buffer.concat([words(0, isIcon, pictures), ...entry, picture]);
}
