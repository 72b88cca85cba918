import type { KeyStore } from '../safe-storage.ts';
import { runPowerShell } from './powershell.ts';

const ANSWER_MS = 60_000;

const script = (action: 'Protect' | 'Unprotect'): string => `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
Add-Type -AssemblyName System.Security
$bytes = [Convert]::FromBase64String([Console]::In.ReadToEnd())
$result = [Security.Cryptography.ProtectedData]::${action}($bytes, $null, 'CurrentUser')
[Console]::Out.Write([Convert]::ToBase64String($result))
`;

/** The system encrypts for its signed-in user and stores nothing: the ticket is the encrypted key. */
export const dataProtection: KeyStore = {
  keep: (key) => runPowerShell(script('Protect'), key.toString('base64'), ANSWER_MS),
  recall: async (ticket, timeoutMs) =>
    Buffer.from(await runPowerShell(script('Unprotect'), ticket, timeoutMs), 'base64'),
};
