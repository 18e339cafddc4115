// @offered: this file.
import { EventEmitter } from 'node:events';
import type WebSocket from 'ws';
import { openWebSocket } from '@/common/network/transport/webSocket';
import { mayBePlain } from '@/config/schoolHosts';
import { ConnectStatus } from '../declare';
import { SocketLiteLog as log } from './log';

interface SocketEvents {
  open: [];
  message: [text: string];
  close: [code: number];
  error: [reason: string];
}

/** Like the long connection, this socket is encrypted unless its address may be plain. */
const secured = (url: string): string => (mayBePlain(url.replace(/^ws/i, 'http')) ? url : url.replace(/^ws:/i, 'wss:'));

/** A web socket for text, which emits its events. It connects only when it is told to. */
export class SocketLite extends EventEmitter<SocketEvents> {
  retryCount = 0;
  private socket?: WebSocket;

  getState = (): ConnectStatus => this.socket?.readyState ?? ConnectStatus.CLOSED;

  /** Does nothing while there is a connection, or one is being made. Throws if the address is not valid. */
  connect(url: string): void {
    if (this.getState() <= ConnectStatus.OPEN) return;
    const socket = (this.socket = openWebSocket(secured(url), 'push'));
    const isPresent = (): boolean => this.socket === socket;
    socket.on('open', () => this.emit('open'));
    socket.on('message', (data: Buffer) => isPresent() && this.emit('message', data.toString()));
    socket.on('close', (code) => isPresent() && this.emit('close', code));
    socket.on('error', ({ message }) => {
      log.error(message);
      // Without a listener, this event would be thrown.
      if (isPresent() && this.listenerCount('error') > 0) this.emit('error', message);
    });
  }

  retry(url: string): void {
    this.retryCount++;
    this.connect(url);
  }

  /** Drops the message while there is no connection. */
  send(data: string): void {
    if (this.getState() === ConnectStatus.OPEN) this.socket!.send(data);
  }

  /** With `destroy`, the listeners go as well and do not hear of the end. */
  disConnect(destroy = false): void {
    if (destroy) this.removeAllListeners();
    this.socket?.close(1000);
  }
}
