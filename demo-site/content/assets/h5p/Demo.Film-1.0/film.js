// @ts-nocheck
var Demo = Demo || {};

/** A film, and a question that is answered in one's own words. */
Demo.Film = (function ($) {
    function Film(params, contentId, extras) {
        H5P.EventDispatcher.call(this);
        this.params = params;
        this.contentId = contentId;
        // Falls back to an empty string, so that getScore can call trim before anything is typed.
        this.words = (extras && extras.previousState && extras.previousState.words) || '';
    }

    Film.prototype = Object.create(H5P.EventDispatcher.prototype);
    Film.prototype.constructor = Film;

    Film.prototype.attach = function ($container) {
        var self = this;
        var source = this.params.film[0];
        // Pressing Enter in the text field would otherwise submit the form and load the page anew,
        // which loses what is shown.
        var $card = $('<form class="demo-card"></form>').on('submit', function (event) {
            event.preventDefault();
        });
        var $film = $('<video controls playsinline muted></video>').append(
            $('<source>', { src: H5P.getPath(source.path, this.contentId), type: source.mime }),
        );
        var $input = $('<input type="text" id="answer" autocomplete="off">')
            .val(this.words)
            .on('input', function () {
                // Kept on each input, so score and state follow the field without a click on
                // Check.
                self.words = $input.val();
            });
        var $result = $('<p role="status"></p>');

        // The size of the film is known only once its metadata is there, so the frame has to be
        // measured again.
        $film.on('loadedmetadata', function () {
            self.trigger('resize');
        });
        $card
            .append(
                $film,
                $('<p></p>').append($('<label></label>', { for: 'answer' }).html(this.params.question), $input),
            )
            .append(
                Demo.Look.button('Check', function () {
                    self.trigger(self.createAnswer());
                    $result.text(self.getScore() ? 'That is right.' : 'Not quite.');
                    self.trigger('resize');
                }),
                $result,
            );
        $container.append($card);
        this.setActivityStarted();
        this.trigger('resize');
    };

    Film.prototype.getScore = function () {
        // Trims and lowers what was typed, but not params.answer, which must therefore be written
        // in lower case and without outer spaces. With the answer 'heron', ' Heron ' scores 1 and
        // 'herons' scores 0.
        return this.words.trim().toLowerCase() === this.params.answer ? 1 : 0;
    };

    Film.prototype.getCurrentState = function () {
        // An empty field gives undefined, which the constructor turns back into an empty string.
        return this.words ? { words: this.words } : undefined;
    };

    Film.prototype.createAnswer = function () {
        var event = this.createXAPIEventTemplate('answered');

        $.extend(event.getVerifiedStatementValue(['object', 'definition']), {
            interactionType: 'fill-in',
            description: { 'en-US': $('<p>').html(this.params.question).text() },
            correctResponsesPattern: [this.params.answer],
        });
        // The full score is 1. This call creates statement.result, so the response can be set only
        // after it.
        event.setScoredResult(this.getScore(), 1, this, true, this.getScore() === 1);
        // Reports the words as typed, with their capitals and spaces, although the score ignores
        // both.
        event.data.statement.result.response = this.words;

        return event;
    };

    Film.prototype.getXAPIData = function () {
        return { statement: this.createAnswer().data.statement };
    };

    return Film;
})(H5P.jQuery);
