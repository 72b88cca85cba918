import { spawn } from 'node:child_process';

/** Runs the system's own small programs. */

export interface Answer {
  code: number | null;
  output: string;
}

interface AskOptions {
  /** What the program reads; it stays out of the system's list of running programs. */
  input?: string;
  /** The program is ended after that time, and its answer is not counted. */
  timeoutMs?: number;
}

/** Waits for a program's answer; rejects when it is missing or took too long. */
export const ask = (
  program: string,
  args: string[],
  { input, timeoutMs }: AskOptions = {},
): Promise<Answer> =>
  new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: [input === undefined ? 'ignore' : 'pipe', 'pipe', 'ignore'],
      windowsHide: true,
    });
    let output = '';
    child.stdout?.setEncoding('utf8');
    child.stdout?.on('data', (text: string) => {
      output += text;
    });
    // A program that ends without reading is judged by its code.
    child.stdin?.on('error', () => {});
    child.stdin?.end(input);
    // The program's window must not stay behind when the application ends.
    const end = () => child.kill();
    process.once('exit', end);
    const limit =
      timeoutMs === undefined
        ? undefined
        : setTimeout(() => {
            end();
            reject(new Error(`${program} does not answer`));
          }, timeoutMs).unref();
    const settled = () => {
      process.off('exit', end);
      clearTimeout(limit);
    };
    child.once('error', (error) => {
      settled();
      reject(error);
    });
    child.once('close', (code) => {
      settled();
      resolve({ code, output });
    });
  });

/** The output of a program that must succeed. */
export const outputOf = async (
  program: string,
  args: string[],
  options?: AskOptions,
): Promise<string> => {
  const { code, output } = await ask(program, args, options);
  if (code !== 0) throw new Error(`${program} ended with code ${code}`);
  return output;
};

/** Some openers last as long as what they opened: one that still runs by then has done its work. */
const OPENED_AFTER_MS = 2000;

interface OpenerOptions {
  /** The arguments are the end of a Windows command line, with quotes of their own. */
  verbatim?: boolean;
  /** The program's code tells nothing. */
  anyCode?: boolean;
}

/** Starts a program that opens something: the empty text, or why it failed. */
export const startOpener = (
  program: string,
  args: string[],
  { verbatim = false, anyCode = false }: OpenerOptions = {},
): Promise<string> =>
  new Promise((resolve) => {
    const child = spawn(program, args, {
      stdio: 'ignore',
      detached: true,
      windowsVerbatimArguments: verbatim,
    });
    child.once('error', (error) => resolve(error.message));
    child.once('exit', (code) =>
      resolve(code && !anyCode ? `${program} ended with code ${code}` : ''),
    );
    child.unref();
    setTimeout(() => resolve(''), OPENED_AFTER_MS).unref();
  });

/** JSON that passes through every program's idea of letters unharmed. */
export const asciiJson = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[\u007f-\uffff]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
