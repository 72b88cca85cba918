import { WebSocket } from 'ws';
import { devtoolsAddress, mainPageAt, type Stage, until } from '../app/harness.ts';

/**
 * The application's page without a driver: one that listens to the network makes the page copy all
 * that it sends. Answers how to run code in it.
 */
export const openBarePage = async (stage: Stage): Promise<<T>(code: string) => Promise<T>> => {
  stage.spawn();
  const address = await until(() => devtoolsAddress(stage.userData), 'the browser');
  const { webSocketDebuggerUrl } = await mainPageAt(address);
  const socket = new WebSocket(webSocketDebuggerUrl, { perMessageDeflate: false });
  await new Promise((open) => socket.once('open', open));
  let lastId = 0;
  const run = <T>(code: string) =>
    new Promise<T>((resolve, reject) => {
      const id = ++lastId;
      const hear = (message: Buffer) => {
        const { id: answered, result, error } = JSON.parse(message.toString());
        if (answered !== id) return;
        socket.off('message', hear);
        const failure = error ?? result.exceptionDetails;
        if (failure) reject(new Error(JSON.stringify(failure)));
        else resolve(result.result.value);
      };
      socket.on('message', hear);
      const params = { expression: code, awaitPromise: true, returnByValue: true };
      socket.send(JSON.stringify({ id, method: 'Runtime.evaluate', params }));
    });
  await until(() => run<boolean>('window.desktopBridge !== undefined'), 'the page’s bridge');
  return run;
};
