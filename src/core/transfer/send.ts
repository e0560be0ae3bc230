import { createCancelError } from '../failure';
import type { Clock } from '../platform';
import { SLOWEST_BYTES_PER_SECOND } from '../server/fetchAnswer';
import { type Line, watchConnection } from './watchedConnection';

export interface UploadBody extends Partial<Line> {
  method: 'POST' | 'PUT';
  url: string;
  headers: Record<string, string>;
  body: Blob | FormData;
  /** The share that has left, from 0 to 1. */
  onUploadProgress?: (share: number) => void;
}

export interface Reply {
  status: number;
  responseText: string;
}

/** Sends one request and gives the answer, whatever its status. */
export type SendOnce = (request: UploadBody, clock: Clock) => Promise<Reply>;

const NETWORK_FAILURE = 'Ошибка сети при передаче файла';

/** Only this kind of request tells a page how much has been sent. */
export const sendXhrOnce: SendOnce = ({ method, url, headers, body, onUploadProgress, ...line }, clock) =>
  new Promise((resolve, reject) => {
    if (line.signal?.aborted) return reject(createCancelError());
    const request = new XMLHttpRequest();
    request.open(method, url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);

    const connection = watchConnection(clock, line);
    connection.signal.addEventListener('abort', () => request.abort());
    // What has left the page may still wait for a slow line, on this device or with a proxy.
    const touch = ({ loaded }: ProgressEvent) => connection.touch((loaded / SLOWEST_BYTES_PER_SECOND) * 1000);
    request.upload.onprogress = (progress) => {
      const { lengthComputable, loaded, total } = progress;
      touch(progress);
      onUploadProgress?.(lengthComputable && total > 0 ? loaded / total : 0);
    };
    request.upload.onload = touch;
    request.onprogress = () => connection.touch();
    request.onerror = () => reject(connection.explain(NETWORK_FAILURE));
    request.onabort = () => reject(connection.explain('Соединение прервано при передаче файла'));
    request.onloadend = () => {
      connection.end();
      resolve({ status: request.status, responseText: request.responseText });
    };
    request.send(body);
  });

/** The same outside a browser. */
export const sendFetchOnce: SendOnce = async ({ method, url, headers, body, onUploadProgress, ...line }, clock) => {
  if (line.signal?.aborted) throw createCancelError();
  const connection = watchConnection(clock, line);
  try {
    const response = await fetch(url, { method, headers, body, signal: connection.signal });
    onUploadProgress?.(1);
    return { status: response.status, responseText: await response.text() };
  } catch {
    throw connection.explain(NETWORK_FAILURE);
  } finally {
    connection.end();
  }
};
