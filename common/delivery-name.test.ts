/*
 * Pins down how a delivered film gets its name. One table feeds datePart with single texts, the
 * other feeds deliveryName with whole metadata, where the date, the title and the round come
 * together.
 */
import { expect, test } from 'vitest';
import { type DeliveryMetadata, datePart, deliveryName } from './delivery-name.ts';

// An impossible date gives the empty text, not a neighbouring day: 6/15/2024 is read as day 6 of
// month 15, which Date.UTC would roll into March 2025. A faulty ISO date also hides a good one
// after it.
test.each([
  ['2024-06-14', '14.06.2024'],
  ['14/6/24', '14.06.2024'],
  ['1.1.00', '01.01.2000'],
  ['0.1.24', ''],
  ['Smith 03.05.2025', '03.05.2025'],
  ['2024-6-14', ''],
  ['6/15/2024', ''],
  ['IMG_20240615_1234', ''],
  ['31.02.2024', ''],
  ['2024-02-30, moved to 1.3.2024', ''],
  [undefined, ''],
])('the date in %j is %j', (text, date) => {
  expect(datePart(text)).toBe(date);
});

/**
 * Folders count from the innermost outwards and the file's own name is left out, so 2024-06-15
 * wins over 2023-01-02 and 2020-01-01. Of 200 rings, 75 characters hold 37 whole pairs and one
 * half, which is dropped.
 */
const cases: [DeliveryMetadata, string][] = [
  [
    { weddingDate: '2024-06-15', label: 'Highlights', round: 2 },
    '15.06.2024 - Highlights - Round 2',
  ],
  [{ weddingDate: '30.02.2024', projectName: 'Smith 1.3.24' }, '01.03.2024 - Film'],
  [{ paths: ['/Volumes/Card/2024-06-15 Smith/DCIM/C0001.MP4'] }, '15.06.2024 - Film'],
  [{ paths: ['D:\\2023-01-02\\2024-06-15\\2020-01-01.mp4'] }, '15.06.2024 - Film'],
  [{ projectName: 'חתונה של דנה ועומר 15.6.24', label: 'הקדמה' }, '15.06.2024 - הקדמה'],
  [{ label: 'Zaze Multicam' }, 'Ceremony'],
  [{ label: 'huppah' }, 'Ceremony'],
  [{ label: 'hupa Multicam' }, 'Ceremony'],
  [{ label: 'A/B: "Party"?' }, 'AB Party'],
  [{ label: '???' }, 'Film'],
  [{ label: 'ח'.repeat(200) }, 'ח'.repeat(75)],
  [{ label: '💍'.repeat(200) }, '💍'.repeat(37)],
  [{ label: 'Highlights', round: '03' }, 'Highlights - Round 3'],
  [{ label: 'Highlights', round: 0 }, 'Highlights'],
  [{ label: 'Highlights', round: 'last' }, 'Highlights'],
];
test.each(cases)('%j is delivered as %s', (metadata, name) => {
  expect(deliveryName(metadata)).toBe(name);
});
