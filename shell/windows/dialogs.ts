/*
 * Shows the Windows file and folder dialogs by running one fixed PowerShell script. `open` and
 * `save` turn their options into a plain record, `choose` sends it to the script as ASCII JSON,
 * and the script prints the chosen paths, or nothing when the user cancels. That empty answer
 * becomes null, so callers can tell a cancelled dialog from a choice. No state is kept between
 * calls.
 */
import { win32 } from 'node:path';
import { asciiJson } from '../programs.ts';
import type { Dialogs, FileFilter } from '../types.ts';
import { runPowerShell } from './powershell.ts';

/**
 * A dialog shows either files or folders, so where both will do the user first says which. Folders
 * are chosen one at a time. The chosen paths come back as base64, parted by a bar, which no name has.
 */
const SCRIPT = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
Add-Type -AssemblyName System.Windows.Forms
[Windows.Forms.Application]::EnableVisualStyles()
$asked = [Console]::In.ReadToEnd() | ConvertFrom-Json
$front = New-Object Windows.Forms.Form
$front.TopMost = $true

function Select-Kind {
  $question = New-Object Windows.Forms.Form
  $question.Text = $asked.title
  $question.TopMost = $true
  $question.StartPosition = 'CenterScreen'
  $question.FormBorderStyle = 'FixedDialog'
  $question.MaximizeBox = $false
  $question.MinimizeBox = $false
  $question.AutoSize = $true
  $question.AutoSizeMode = 'GrowAndShrink'
  $rows = New-Object Windows.Forms.FlowLayoutPanel
  $rows.AutoSize = $true
  $rows.Padding = New-Object Windows.Forms.Padding 12
  $text = New-Object Windows.Forms.Label
  $text.AutoSize = $true
  $text.UseMnemonic = $false
  $text.Text = $asked.message
  $rows.Controls.Add($text)
  $rows.SetFlowBreak($text, $true)
  foreach ($choice in @(@('Files', 'Yes'), @('Folder', 'No'), @('Cancel', 'Cancel'))) {
    $button = New-Object Windows.Forms.Button
    $button.Text = $choice[0]
    $button.DialogResult = $choice[1]
    $rows.Controls.Add($button)
  }
  $question.Controls.Add($rows)
  return [string]$question.ShowDialog()
}

$folders = $asked.folders
if ($asked.files -and $asked.folders) {
  $kind = Select-Kind
  if ($kind -eq 'Cancel') { exit 0 }
  $folders = $kind -eq 'No'
}

if ($folders) {
  $dialog = New-Object Windows.Forms.FolderBrowserDialog
  $dialog.Description = $asked.title
  if ($asked.folder) { $dialog.SelectedPath = $asked.folder }
} else {
  if ($asked.save) {
    $dialog = New-Object Windows.Forms.SaveFileDialog
    $dialog.FileName = $asked.name
  } else {
    $dialog = New-Object Windows.Forms.OpenFileDialog
    $dialog.Multiselect = $asked.many
  }
  $dialog.Title = $asked.title
  $dialog.Filter = $asked.filter
  if ($asked.folder) { $dialog.InitialDirectory = $asked.folder }
}
if ([string]$dialog.ShowDialog($front) -ne 'OK') { exit 0 }
if ($folders) { $paths = @($dialog.SelectedPath) } else { $paths = $dialog.FileNames }
$bytes = [Text.Encoding]::UTF8.GetBytes([string]::Join('|', $paths))
[Console]::Out.Write([Convert]::ToBase64String($bytes))
`;

/** "Video|*.mp4;*.mov|All|*.*", as the system's dialogs want it. */
const filterText = (filters: FileFilter[] = []): string =>
  filters
    .map(({ name, extensions }) => {
      // Extensions come without their dot: 'mp4' becomes '*.mp4'. A lone '*' becomes '*.*'.
      const patterns = extensions.map((extension) =>
        extension === '*' ? '*.*' : `*.${extension}`,
      );
      // The bar parts names from patterns in the filter, so one inside a name would shift all that
      // follows: 'A|B' is written as 'A B'.
      return `${name.replaceAll('|', ' ')}|${patterns.join(';')}`;
    })
    .join('|');

/**
 * The keys of `asked` must be the ones the script reads from `$asked`; a key renamed on one side
 * only would be silently empty on the other.
 */
const choose = async (asked: Record<string, unknown>): Promise<string[] | null> => {
  const answer = await runPowerShell(SCRIPT, asciiJson(asked));
  // Decoding comes before splitting, as the bars are inside the base64. Two chosen files, joined
  // as 'C:\a.mp4|C:\b.mp4', come back as a list of two.
  return answer ? Buffer.from(answer, 'base64').toString('utf8').split('|') : null;
};

export const windowsDialogs: Dialogs = {
  // `message` falls back to `title`, which therefore has to be taken out before it. The other
  // options pass through under their own names; the script looks there for `files`, `folders` and
  // `many`.
  open: ({ defaultPath, filters, title = '', message = title, ...dialog }) =>
    choose({ ...dialog, title, message, folder: defaultPath, filter: filterText(filters) }),
  save: async ({ defaultPath = '', filters, title = '' }) => {
    // A bare name such as 'cut.mp4', or no path at all, has '.' as its folder, which is dropped
    // below so that the dialog picks where to start. 'C:\Films\cut.mp4' gives the folder
    // 'C:\Films' and the name 'cut.mp4'.
    const folder = win32.dirname(defaultPath);
    const paths = await choose({
      save: true,
      title,
      folder: folder === '.' ? undefined : folder,
      name: win32.basename(defaultPath),
      filter: filterText(filters),
    });
    // A save dialog yields a single path, still in a list; a cancelled one gives null.
    return paths?.[0] ?? null;
  },
};
