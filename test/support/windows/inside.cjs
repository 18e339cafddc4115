// Loaded into the Windows client before anything else. Under Wine, a program cannot pass pipes on to a program of the
// surrounding system, such as the browser. So this file connects the client's browser and its input through sockets,
// whose other ends are in client.ts.
const children = require('node:child_process');
const { EventEmitter, once } = require('node:events');
const fs = require('node:fs');
const { syncBuiltinESMExports } = require('node:module');
const net = require('node:net');
const { createInterface } = require('node:readline');
const { Writable } = require('node:stream');

const connect = (port) => net.connect({ port, host: '127.0.0.1', noDelay: true });

const { BRIDGE_INPUT, BRIDGE_ORDERS, BRIDGE_STREAMS, BRIDGE_VERSION, CLIENT_BROWSER } = process.env;

const writer = (fd) =>
  new Writable({
    write(chunk, _encoding, done) {
      try {
        for (let from = 0; from < chunk.length;) from += fs.writeSync(fd, chunk, from);
        done();
      } catch (error) {
        done(error);
      }
    },
  });

const replace = (name, stream) => Object.defineProperty(process, name, { value: stream });

/**
 * Node.js does not recognise the kind of an output that the client shares with its child processes, and would fail at
 * the first write. Writing to the file descriptor works nevertheless.
 */
function bridgeOutput(name, fd) {
  try {
    void process[name];
  } catch {
    replace(name, writer(fd));
  }
}

/** Stands for the browser's process in the client. The browser itself runs outside of Wine. */
class Browser extends EventEmitter {
  pid = process.pid;
  // Commands and answers go through the same socket.
  pipe = connect(BRIDGE_STREAMS);
  stderr = connect(BRIDGE_STREAMS);
  stdio = [null, null, this.stderr, this.pipe, this.pipe];

  constructor(args, env) {
    super();
    this.orders = connect(BRIDGE_ORDERS);
    createInterface(this.orders).on('line', (line) => this.emit('exit', ...JSON.parse(line)));
    for (const socket of [this.orders, this.pipe, this.stderr]) socket.on('error', () => {});
    void this.begin(args, env);
  }

  async begin(args, { BREAKPAD_DUMP_LOCATION }) {
    const streams = [this.pipe, this.stderr];
    await Promise.all(streams.map((socket) => once(socket, 'connect')));
    this.order({ args, env: { BREAKPAD_DUMP_LOCATION }, streams: streams.map(({ localPort }) => localPort) });
  }

  order(what) {
    this.orders.write(`${JSON.stringify(what)}\n`);
  }

  kill(signal = 'SIGTERM') {
    this.order({ signal });
  }
}

const { spawn, execFileSync } = children;
children.spawn = function (path, args, options) {
  return path === CLIENT_BROWSER ? new Browser(args, options.env) : spawn.call(this, path, args, options);
};
children.execFileSync = function (path, ...rest) {
  return path === CLIENT_BROWSER ? BRIDGE_VERSION : execFileSync.call(this, path, ...rest);
};

/** Wine lets a second program listen on a pipe that is already in use. This refuses it, as Windows does. */
const { listen } = net.Server.prototype;
net.Server.prototype.listen = function (place, ...rest) {
  if (!String(place).startsWith('\\\\.\\pipe\\')) return listen.call(this, place, ...rest);
  const other = net.connect(place);
  other.once('connect', () => {
    other.destroy();
    this.emit('error', Object.assign(new Error(`listen EADDRINUSE: ${place}`), { code: 'EADDRINUSE' }));
  });
  other.once('error', () => listen.call(this, place, ...rest));
  return this;
};
syncBuiltinESMExports();

bridgeOutput('stdout', 1);
bridgeOutput('stderr', 2);
if (BRIDGE_INPUT) {
  // Processes that the client starts have their normal input.
  delete process.env.BRIDGE_INPUT;
  // The client reads from a socket, because with an input from outside of Wine it could not end before the next line.
  replace('stdin', connect(BRIDGE_INPUT));
}
