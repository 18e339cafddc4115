// Makes the installers that the demo school can offer: node school/installers/make.mjs. Needs openssl and osslsigncode.
// They only have the form of programs. The keys are deleted, so that nothing else can be signed as this publisher.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const here = (name) => join(import.meta.dirname, name);
const scratch = mkdtempSync(join(tmpdir(), 'installers-'));

const program = Buffer.alloc(1024);
program.write('MZ');
program.writeUInt32LE(64, 60);
program.write('PE', 64);
program.writeUInt16LE(0x8664, 68);
program.writeUInt16LE(240, 84);
program.writeUInt16LE(0x20b, 88);
program.writeUInt32LE(512, 88 + 60);
program.writeUInt32LE(16, 88 + 108);
program.write('The next version of the classroom client.', 512);
writeFileSync(here('unsigned.bin'), program);

const key = join(scratch, 'key.pem');

function makeKey(certificate) {
  const request =
    'req -x509 -newkey rsa:2048 -nodes -days 36500 -subj /CN=Korvani -addext extendedKeyUsage=codeSigning';
  execFileSync('openssl', [...request.split(' '), '-keyout', key, '-out', certificate], { stdio: 'ignore' });
  return (from, to, ...how) => {
    rmSync(here(`${to}.bin`), { force: true });
    const files = ['-in', here(`${from}.bin`), '-out', here(`${to}.bin`)];
    execFileSync('osslsigncode', ['sign', ...how, '-certs', certificate, '-key', key, ...files]);
  };
}

const asPublisher = makeKey(here('publisher.pem'));
asPublisher('unsigned', 'signed', '-h', 'sha256');
asPublisher('unsigned', 'weak', '-h', 'sha1');
asPublisher('weak', 'twice', '-h', 'sha256', '-nest');

// The stranger uses the publisher's name.
makeKey(join(scratch, 'stranger.pem'))('unsigned', 'stranger', '-h', 'sha256');
rmSync(scratch, { recursive: true });
