// @ts-nocheck
var Demo = Demo || {};

/** A picture, and some questions that are contents of their own. */
Demo.Quiz = (function ($) {
    function Quiz(params, contentId, extras) {
        // One state for each question, in the order of params.questions, as getCurrentState
        // returns them.
        var states = (extras && extras.previousState) || [];

        H5P.EventDispatcher.call(this);
        this.params = params;
        this.contentId = contentId;
        this.questions = params.questions.map(function (question, index) {
            // No container is passed, so this creates the question without drawing it; attach does
            // that later. The second argument of map makes "this" the quiz here, which makes it
            // the parent of each question.
            return H5P.newRunnable(question, contentId, undefined, undefined, {
                parent: this,
                previousState: states[index],
            });
        }, this);
    }

    Quiz.prototype = Object.create(H5P.EventDispatcher.prototype);
    Quiz.prototype.constructor = Quiz;

    Quiz.prototype.attach = function ($container) {
        var self = this;
        var $card = $('<div class="demo-card"></div>').appendTo($container);
        var resize = function () {
            self.trigger('resize');
        };

        $('<img>', { alt: this.params.picture.alt, src: H5P.getPath(this.params.picture.path, this.contentId) })
            .on('load', resize)
            .appendTo($card);
        // A question that resizes while it is being attached is not heard yet; the resize at the
        // end of attach makes up for it.
        this.questions.forEach(function (question) {
            question.attach($('<div></div>').appendTo($card));
            question.on('resize', resize);
        });
        $card.append(
            Demo.Look.button('Finish', function () {
                // Takes the number of questions as the full score, which holds as long as a
                // question gives at most one point.
                self.triggerXAPICompleted(self.getScore(), self.questions.length);
                $result.text(self.getScore() + ' of ' + self.questions.length + ' points');
                resize();
            }),
        );
        var $result = $('<p role="status"></p>').appendTo($card);
        $card.append($('<small></small>').text('Look ' + Demo.Look.version));
        this.setActivityStarted();
        resize();
    };

    Quiz.prototype.getScore = function () {
        return this.questions.reduce(function (sum, question) {
            return sum + question.getScore();
        }, 0);
    };

    Quiz.prototype.getCurrentState = function () {
        // An unanswered question gives null and keeps its place, because states are handed back by
        // index: [null, { chosen: 1 }] belongs to the second question.
        return this.questions.map(function (question) {
            return question.getCurrentState() || null;
        });
    };

    Quiz.prototype.getXAPIData = function () {
        // Holds no statement of its own, only those of the questions. The player adds them to the
        // statement it posts.
        return {
            children: this.questions.map(function (question) {
                return question.getXAPIData();
            }),
        };
    };

    return Quiz;
})(H5P.jQuery);
