/*
 * Lets markers be dropped at pixel positions of a picture and grades them by the zones that ask
 * for them. A response has one field per marker, "c1" for the first, with its points as "x,y;x,y".
 * Rendering, grading and the script go through the same hit test, so the class of a field, the
 * grade and the zones shown as missed agree.
 */
import type { QuestionMarkerZone } from '../../../../src/core/site-protocol/question-dragging';
import { markClass } from '../marks';
import type { QuestionBase, QuestionType, Response } from '../question';
import { renderDraggingScript, renderItems, renderPlaceField } from './dragging';

/** Markers to put anywhere on a picture. */
export interface DragMarkers extends QuestionBase {
    type: 'ddmarker';
    /** A file of the quiz's area "questiontext". */
    background: { filename: string; alt: string };
    markers: { text: string; copies?: number }[];
    /** Where they belong, in pixels of the picture. `choice` is the number of the marker, from 1. */
    zones: QuestionMarkerZone[];
}

type Point = [x: number, y: number];

/**
 * "120,45;30,8" becomes [[120, 45], [30, 8]]. The filter drops the empty piece that splitting an
 * empty field leaves, which would otherwise count as a point.
 */
const getPoints = (response: Response, choice: number): Point[] =>
    (response[`c${choice}`] ?? '')
        .split(';')
        .filter(Boolean)
        .map(point => point.split(',').map(Number) as Point);

/** The zones in which a marker of their own lies. */
const getHits = ({ zones }: DragMarkers, response: Response): QuestionMarkerZone[] =>
    zones.filter(zone => getPoints(response, zone.choice).some(point => isInside(zone, point)));

/**
 * Borders of circles and rectangles count as inside.
 */
function isInside(zone: QuestionMarkerZone, [x, y]: Point): boolean {
    switch (zone.shape) {
        case 'circle':
            return Math.hypot(x - zone.x, y - zone.y) <= zone.radius;
        case 'rectangle':
            return x >= zone.x && x <= zone.x + zone.width && y >= zone.y && y <= zone.y + zone.height;
        case 'polygon':
            // A ray from the point crosses the border an odd number of times.
            return (
                zone.points.filter(([ax, ay], index) => {
                    // The remainder leads from the last corner back to the first, so the border is
                    // closed.
                    const [bx, by] = zone.points[(index + 1) % zone.points.length];

                    // The first test holds only if the ends lie on different sides of the height
                    // y, so the division is never by zero. The edge from (10, 0) to (20, 10)
                    // crosses height 5 at x = 15, so a point at x = 12 counts it.
                    return ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax;
                }).length %
                    2 ===
                1
            );
    }
}

export const ddmarker: QuestionType<DragMarkers> = {
    fields: ({ markers }) =>
        Object.fromEntries(markers.map((_, index) => [`c${index + 1}`, /-?\d+,-?\d+(;-?\d+,-?\d+)*/])),
    render(question, view) {
        const { background, markers, zones } = question;
        const hits = getHits(question, view.response);
        const fields = markers.map((_, index) => {
            const own = zones.filter(({ choice }) => choice === index + 1);
            // Surplus points lower the share: two zones and three points give at most 2/3. A
            // marker without zones is right as long as it isn't placed.
            const count = Math.max(own.length, getPoints(view.response, index + 1).length);
            const fraction = count ? own.filter(zone => hits.includes(zone)).length / count : 1;

            return renderPlaceField(view, `c${index + 1}`, markClass(view, fraction));
        });

        return `<div class="qtext">${view.html(question.text)}</div>
${view.html(`<img class="dropbackground" src="@@PLUGINFILE@@/${background.filename}" alt="${background.alt}">`)}
${renderItems(markers.map(({ text, copies }, index) => ({ choice: index + 1, group: 1, copies, content: text })))}
${fields.join('')}`;
    },
    isComplete: ({ markers }, response) => markers.some((_, index) => getPoints(response, index + 1).length > 0),
    grade(question, response) {
        // Points of all markers count, also of those that belong nowhere. With 4 zones, 5 points
        // and 3 zones hit, the grade is 3/5.
        const placed = question.markers.reduce((sum, _, index) => sum + getPoints(response, index + 1).length, 0);

        return getHits(question, response).length / Math.max(question.zones.length, placed);
    },
    scripts(question, view) {
        const hits = getHits(question, view.response);
        // The positions of missed zones go to the page only once correctness may be shown.
        const missed = view.showsCorrectness ? question.zones.filter(zone => !hits.includes(zone)) : [];

        // With nothing missed this spreads 0, which adds no key.
        return renderDraggingScript('ddmarker', view, { ...(missed.length && { zones: missed }) });
    },
};
