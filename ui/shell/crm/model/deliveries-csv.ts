import {
  type CoupleProject,
  CRM_STATUS_LABELS,
  type CrmRecords,
  coupleNameOf,
  coupleOf,
  crmStatusOf,
  deliveredDayOf,
  filmLengthOf,
  formatFilmLength,
  revisionsOf,
} from './records.ts';

const HEADER = ['Couple', 'Wedding', 'Film', 'Status', 'Revisions', 'Delivered'];

/** A spreadsheet would calculate what begins like a formula, quoted or not. */
const asText = (text: string): string => (/^[=+\-@\t\r]/.test(text) ? `'${text}` : text);

const field = (value: string): string => `"${asText(value).replaceAll('"', '""')}"`;

/** The Deliveries table as a file that spreadsheets open, whatever the names are written in. */
export const deliveriesCsv = (projects: readonly CoupleProject[], records: CrmRecords): string => {
  const rows = projects.map((project) => {
    const record = coupleOf(records, project);
    return [
      coupleNameOf(record) || project.name || '',
      record?.weddingDate ?? '',
      formatFilmLength(filmLengthOf(project, records[project.id])),
      CRM_STATUS_LABELS[crmStatusOf(record)],
      String(revisionsOf(record)),
      deliveredDayOf(record) ?? '',
    ];
  });
  return `\uFEFF${[HEADER, ...rows].map((row) => row.map(field).join(',')).join('\n')}`;
};
