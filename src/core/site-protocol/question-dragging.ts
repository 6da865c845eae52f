/**
 * Questions that are answered by dragging: "ddwtos" (words into a text), "ddimageortext" (words or pictures onto a picture)
 * and "ddmarker" (markers to any point of a picture). All that the learner sees stands in the question's HTML, inside of the
 * element of class "formulation":
 *
 *     <div class="qtext">Herons eat <span class="drop" data-place="1" data-group="1"></span> and …</div>
 *     <img class="dropbackground" src="…" alt="A heron">          (not in "ddwtos", whose places are in the text)
 *     <div class="drags">
 *         <span class="drag" data-choice="1" data-group="1">fish</span>
 *         <span class="drag" data-choice="2" data-group="1" data-copies="0"><img src="…" alt="A frog"></span>
 *     </div>
 *     <input type="hidden" name="PREFIXp1" value="2" data-place="1" class="correct">
 *
 * An item fits into the places of its group. `data-copies` says how often it can be used: once without it, 0 is any number.
 *
 * The hidden fields are the answer. Each place has one, "p" and its number, with the number of the choice that lies there;
 * an empty place has "" or "0". Of markers each choice has one, "c" and its number (`data-choice` in place of `data-place`),
 * with the points where its copies lie, in pixels of the picture's own size: "120,44;300,20". A field that has been marked
 * has one of the classes "correct", "partiallycorrect" and "incorrect".
 */
export interface QuestionDraggingData {
    /** Nothing can be moved (any more). */
    readonly?: boolean;

    /** Of "ddimageortext": the places on the picture, in pixels of its own size. */
    places?: QuestionDropPlace[];

    /** Of "ddmarker", once it has been marked: where those markers belong that aren't right. */
    zones?: QuestionMarkerZone[];
}

/**
 * The data are an argument of the question's script, and older sites have another script:
 *
 *     require(["qtype_ddmarker/question"], function(amd) { amd.init("question-USAGE-SLOT", {"readonly": true, …}); });
 *     Q.qtype_ddmarker.init_question({"readonly": true, …});
 *
 * No text in them may hold ");".
 */
export function getDraggingData(amdArgs: unknown, initObjects: unknown): QuestionDraggingData {
    return ((Array.isArray(amdArgs) && amdArgs[1]) || initObjects || {}) as QuestionDraggingData;
}

export interface QuestionDropPlace {
    place: number;
    group: number;
    x: number;
    y: number;
    width: number;
    height: number;

    /** What it is called, for those who can't see the picture. */
    label?: string;
}

export type QuestionMarkerZone = { choice: number } & (
    | { shape: 'circle'; x: number; y: number; radius: number }
    | { shape: 'rectangle'; x: number; y: number; width: number; height: number }
    | { shape: 'polygon'; points: [x: number, y: number][] }
);
